import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { finger, standstill } from '../../../../tests/support/finger.ts';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { KnAlertDialog } from './KnAlertDialog.tsx';
import { KnPopupMenu } from './KnPopupMenu.tsx';

const menu = page.getByRole('menu');

function items() {
  return [
    { title: 'Pin', onTap: vi.fn() },
    { title: 'Mute', onTap: vi.fn() },
    { title: 'Delete', onTap: vi.fn() },
  ] as const;
}

test('a menu is used with the keyboard, and gives the focus back', async () => {
  const [pin, mute, ...others] = items();
  await showWidget(
    <KnPopupMenu trigger="tap" label="More" items={[pin, mute, ...others]}>
      …
    </KnPopupMenu>,
  );
  const button = page.getByRole('button', { name: 'More' });
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => mute.onTap).toHaveBeenCalledOnce();
  expect(menu.query()).toBeNull();
  await expect.element(button).toHaveFocus();

  await userEvent.keyboard('{Enter}');
  await expect.element(menu).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(menu).not.toBeInTheDocument();
  await expect.element(button).toHaveFocus();
  expect(pin.onTap).not.toHaveBeenCalled();
});

test.each(['{Enter}', ' ', '{ArrowDown}'])(
  'the key “%s” opens a menu at its first row, and Escape leads back',
  async (key) => {
    await showWidget(
      <KnPopupMenu trigger="tap" label="More" items={items()}>
        …
      </KnPopupMenu>,
    );
    const button = page.getByRole('button', { name: 'More' });
    for (const _ of ['the first time', 'again']) {
      if (document.activeElement !== button.element()) await userEvent.tab();
      await userEvent.keyboard(key);
      await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toHaveFocus();
      await userEvent.keyboard('{Escape}');
      await expect.element(menu).not.toBeInTheDocument();
      await expect.element(button).toHaveFocus();
    }
  },
);

test('a finger opens a menu with its first tap, and leaves no frame around the button', async () => {
  const [pin, mute, remove] = items();
  await showWidget(
    <KnPopupMenu trigger="tap" label="More" items={[pin, mute, remove]}>
      …
    </KnPopupMenu>,
  );
  const button = page.getByRole('button', { name: 'More' });
  await finger.tap(button.element());
  await expect.element(menu).toBeVisible();
  await finger.tap(page.getByRole('menuitem', { name: 'Delete' }).element());
  await expect.poll(() => remove.onTap).toHaveBeenCalledOnce();
  await expect.element(button).toHaveFocus();
  expect(button.element().matches(':focus-visible')).toBe(false);
});

test('a menu grows each time it opens', async () => {
  await showWidget(
    <KnPopupMenu trigger="tap" items={items()}>
      More
    </KnPopupMenu>,
  );
  const onGrowing = vi.fn();
  for (const times of [1, 2]) {
    document.addEventListener('transitionrun', onGrowing, { once: true });
    await page.getByText('More').click();
    await expect.poll(() => onGrowing).toHaveBeenCalledTimes(times);
    await userEvent.keyboard('{Escape}');
    await expect.element(menu).not.toBeInTheDocument();
  }
});

test('people who hear the screen are told of a menu before it is there, and open it without the focus', async () => {
  await showWidget(
    <KnPopupMenu trigger="tap" label="More" items={items()}>
      …
    </KnPopupMenu>,
  );
  const button = page.getByRole('button', { name: 'More', expanded: false });
  for (const _ of ['the first time', 'again']) {
    await expect.element(button).toHaveAttribute('aria-haspopup', 'menu');
    (button.element() as HTMLElement).click();
    await expect.element(page.getByRole('menu', { name: 'More' })).toBeVisible();
    await expect.poll(() => menu.element().contains(document.activeElement)).toBe(true);
    await userEvent.keyboard('{Escape}');
    await expect.element(menu).not.toBeInTheDocument();
  }
});

test.each(['tap', 'longPress'] as const)(
  'a dialog from a menu (%s) gives the focus back to where people were',
  async (trigger) => {
    const { overlays, draw } = await showWidget(null);
    const remove = { title: 'Delete', onTap: () => KnAlertDialog.show(overlays, []) };
    draw(
      <KnPopupMenu trigger={trigger} items={[remove]}>
        {trigger === 'tap' ? 'Ada' : <button type="button">Ada</button>}
      </KnPopupMenu>,
    );
    const row = page.getByRole('button', { name: 'Ada' });
    await userEvent.tab();
    if (trigger === 'tap') await userEvent.keyboard('{Enter}');
    else await row.click({ button: 'right' });
    await page.getByRole('menuitem').click();
    await expect.element(page.getByRole('alertdialog')).toBeVisible();
    await userEvent.keyboard('{Escape}');
    await expect.element(row).toHaveFocus();
  },
);

test('a finger presses long, slides over the rows and chooses where it leaves', async () => {
  const rows = items();
  const onTap = vi.fn();
  await showWidget(
    <KnPopupMenu trigger="longPress" items={rows}>
      <button type="button" onClick={onTap}>
        Ada
      </button>
    </KnPopupMenu>,
  );
  const row = page.getByRole('button', { name: 'Ada' });
  await finger.down(row.element());
  await expect.element(menu).toBeVisible();
  await finger.up();
  await finger.down(page.getByRole('menuitem', { name: 'Pin' }).element());
  await finger.move(page.getByRole('menuitem', { name: 'Mute' }).element());
  await expect.element(page.getByRole('menuitem', { name: 'Mute' })).toHaveFocus();
  await finger.move(page.getByRole('menuitem', { name: 'Delete' }).element());
  await finger.up();
  await expect.poll(() => rows[2].onTap).toHaveBeenCalledOnce();
  expect(rows[0].onTap).not.toHaveBeenCalled();
  expect(onTap).not.toHaveBeenCalled();

  await expect.element(menu).not.toBeInTheDocument();
  // For half a second after a slide Chromium makes no click of a tap.
  const tap = async () => {
    await finger.tap(row.element());
    return onTap.mock.calls.length;
  };
  await expect.poll(tap, { interval: 200 }).toBe(1);
});

test('a finger may rest on a row of the menu before it chooses it', async () => {
  const rows = items();
  await showWidget(
    <KnPopupMenu trigger="longPress" items={rows}>
      <button type="button">Ada</button>
    </KnPopupMenu>,
  );
  await finger.down(page.getByRole('button', { name: 'Ada' }).element());
  await expect.element(menu).toBeVisible();
  await finger.up();
  await finger.down(page.getByRole('menuitem', { name: 'Pin' }).element());
  await new Promise((resolve) => setTimeout(resolve, 700)); // longer than a long press
  await finger.up();
  await expect.poll(() => rows[0].onTap).toHaveBeenCalledOnce();
});

test('a screen reader opens the menu of a row again, without finger or key', async () => {
  await showWidget(
    <KnPopupMenu trigger="longPress" items={items()}>
      <button type="button">Ada</button>
    </KnPopupMenu>,
  );
  const row = page.getByRole('button', { name: 'Ada' });
  const ask = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  row.element().dispatchEvent(ask);
  await expect.element(menu).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 2000)); // people hear what is in it
  (page.getByRole('menuitem', { name: 'Pin' }).element() as HTMLElement).click();
  await expect.element(menu).not.toBeInTheDocument();
  row.element().dispatchEvent(new MouseEvent('contextmenu', ask));
  await expect.element(menu).toBeVisible();
});

test('the phone’s back closes a menu, and a menu goes with what it belongs to', async () => {
  const { overlays, draw } = await showWidget(
    <KnPopupMenu trigger="tap" items={items()}>
      More
    </KnPopupMenu>,
  );
  await page.getByText('More').click();
  await expect.element(menu).toBeVisible();
  expect(overlays.closeTop()).toBe(true);
  await expect.element(menu).not.toBeInTheDocument();
  expect(overlays.closeTop()).toBe(false);

  await page.getByText('More').click();
  await expect.element(menu).toBeVisible();
  draw('another page');
  await expect.element(menu).not.toBeInTheDocument();
  expect(overlays.closeTop()).toBe(false);
});

test.each([
  ['top left', { top: 40, left: 40 }, { left: 40, top: 68 }],
  ['top right', { top: 40, right: 0 }, { right: 16, top: 68 }],
  // 132 high and 8 away: below there would be room for 131
  ['bottom', { bottom: 139, left: 40 }, { left: 40, bottom: 167 }],
])('at the %s the menu stands where there is room', async (_, place, expected) => {
  await showWidget(
    <div style={{ position: 'fixed', display: 'flex', ...place }}>
      <KnPopupMenu trigger="tap" label="More" items={items()}>
        <div style={{ width: 20, height: 20 }} />
      </KnPopupMenu>
    </div>,
  );
  await page.getByRole('button', { name: 'More' }).click();
  await expect.element(menu).toBeVisible();
  await standstill();
  const { left, top, right, bottom } = menu.element().getBoundingClientRect();
  const distances = { left, top, right: innerWidth - right, bottom: innerHeight - bottom };
  expect(distances).toMatchObject(expected);
});

test('what is higher than the screen has its menu on the screen', async () => {
  const [pin] = items();
  await showWidget(
    <KnPopupMenu trigger="longPress" items={[pin]}>
      <div style={{ height: 3000, margin: '-1000px 0' }}>A long letter</div>
    </KnPopupMenu>,
  );
  const { x } = page.getByText('A long letter').element().getBoundingClientRect();
  const letter = document.elementFromPoint(x + 20, 100);
  letter?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toBeInViewport({ ratio: 1 });
});

import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { finger, standstill } from '../../../../tests/support/finger.ts';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { NavigatorView } from '../../navigator/NavigatorView.tsx';
import { VLNavigator } from '../../navigator/VLNavigator.ts';
import { KnButton } from '../button/KnButton.tsx';
import { KnAppBar } from '../page/KnAppBar.tsx';
import { KnScaffold } from '../page/KnScaffold.tsx';
import { KnAlertAction } from './KnAlertAction.tsx';
import { KnAlertDialog } from './KnAlertDialog.tsx';

const everywhere = { position: 'fixed', inset: 0 } as const;

const doubleTaps = {
  async finger(place: DOMRect) {
    await finger.tap(centreOf(place));
    await finger.tap(centreOf(place));
  },
  mouse: (place: DOMRect) =>
    userEvent.dblClick(document.body, { position: centreOf(place), force: true }),
};

test.each(Object.entries(doubleTaps))(
  'the second half of a double tap by a %s does not answer a question',
  async (_, doubleTap) => {
    const { overlays, draw } = await showWidget(null);
    const onAnswer = vi.fn();
    const ask = () =>
      KnAlertDialog.show(overlays, [KnAlertAction.cancel, KnAlertAction.ok]).then(onAnswer);
    draw(<button type="button" style={everywhere} onClick={ask} />);
    const [cancel, ok] = [page.getByText('Cancel'), page.getByText('OK')];

    void ask();
    await expect.element(ok).toBeVisible();
    await standstill();
    const place = ok.element().getBoundingClientRect();
    overlays.closeTop();
    await expect.element(ok).not.toBeInTheDocument();
    onAnswer.mockClear();

    await doubleTap(place);
    await expect.element(ok).toBeVisible();
    expect(onAnswer).not.toHaveBeenCalled();
    await finger.tap(cancel.element()); // elsewhere, and at once
    await expect.poll(() => onAnswer).toHaveBeenCalledExactlyOnceWith(false);
  },
);

test('the second half of a double tap presses nothing on the page that the first has opened', async () => {
  const { overlays, draw } = await showWidget(null);
  const navigator = new VLNavigator(overlays);
  const onCreate = vi.fn();
  const button = (label: string, onTap: () => void) => (
    <button type="button" style={everywhere} onClick={onTap}>
      {label}
    </button>
  );
  const openNext = () => void navigator.pushPage(button('Create', onCreate), 'noAnimation');
  void navigator.pushPage(button('Next', openNext), 'noAnimation');
  draw(<NavigatorView navigator={navigator} />);
  const place = { x: 200, y: 200 };
  await finger.tap(place);
  await expect.element(page.getByText('Create')).toBeVisible();
  await finger.tap(place);
  await finger.tap({ x: 50, y: 50 });
  await expect.poll(() => onCreate).toHaveBeenCalledOnce();
});

test('“Back” leads from page to page, and then presses nothing on the first one', async () => {
  const { overlays, draw } = await showWidget(null);
  const navigator = new VLNavigator(overlays);
  const onTap = vi.fn();
  const home = <button type="button" style={everywhere} onClick={onTap} />;
  void navigator.pushPage(home, 'noAnimation');
  draw(<NavigatorView navigator={navigator} />);
  const back = page.getByRole('button', { name: 'Back' });
  for (const title of ['Circle', 'Members']) {
    const appBar = <KnAppBar title={title} />;
    void navigator.pushPage(<KnScaffold appBar={appBar}>{null}</KnScaffold>, 'noAnimation');
    await expect.element(page.getByRole('heading', { name: title })).toBeVisible();
  }
  const place = centreOf(back.last().element().getBoundingClientRect());

  for (const pagesLeft of [2, 1]) {
    await expect.poll(() => isHeld(place)).toBe(false);
    await finger.tap(place);
    await expect.poll(() => navigator.stack.entries.value).toHaveLength(pagesLeft);
  }
  await finger.tap(place);
  await finger.tap({ x: 200, y: 300 });
  await expect.poll(() => onTap).toHaveBeenCalledOnce();
});

test.each([
  { name: 'a row', button: <button type="button">Ada</button>, milliseconds: 700 },
  { name: 'a button', button: <KnButton.text>Call Ada</KnButton.text>, milliseconds: 1500 },
])('a late tap presses $name only $milliseconds ms after it has come', async (one) => {
  const { overlays, draw } = await showWidget(null);
  draw(one.button);
  const place = centreOf(page.getByRole('button').element().getBoundingClientRect());
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await finger.tap(place);
  overlays.holdSecondTap();
  await nextFrame();
  vi.advanceTimersByTime(one.milliseconds - 1);
  expect(isHeld(place)).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isHeld(place)).toBe(false);
  vi.useRealTimers();
});

test('a question stays open when the second tap comes late beside it', async () => {
  const { overlays, draw } = await showWidget(null);
  const ask = () => void KnAlertDialog.show(overlays, [KnAlertAction.ok]);
  draw(<button type="button" style={everywhere} onClick={ask} />);
  const ok = page.getByText('OK');
  const place = { x: 20, y: 20 };
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await finger.tap(place);
  await expect.element(ok).toBeVisible();
  await nextFrame();
  vi.advanceTimersByTime(1499);
  await finger.tap(place);
  await nextFrame();
  expect(overlays.isAnyOpen).toBe(true);
  vi.advanceTimersByTime(1);
  await finger.tap(place);
  await expect.poll(() => overlays.isAnyOpen).toBe(false);
  vi.useRealTimers();
});

test('a finger that is down already presses nothing that opens below it', async () => {
  const { overlays, draw } = await showWidget(null);
  const onTap = vi.fn();
  const place = { x: 200, y: 200 };
  draw(<button type="button" style={everywhere} />);
  await finger.tap(place);
  await finger.down(place);
  draw(<button key="new" type="button" style={everywhere} onClick={onTap} />);
  overlays.holdSecondTap();
  await finger.up();
  await finger.tap({ x: 50, y: 50 });
  await expect.poll(() => onTap).toHaveBeenCalledOnce();
});

test('taps that come late press nothing in the place of a button that has gone', async () => {
  const { overlays, draw } = await showWidget(null);
  const onTap = vi.fn();
  const button = <button type="button" style={everywhere} onClick={onTap} />;
  draw(button);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const [tapped, beside] = [{ x: 200, y: 200 }, new DOMRect(0, 100, 50, 50)];
  await finger.tap(tapped);
  overlays.holdSecondTap(1000);
  overlays.holdSecondTap(); // a page comes as well, and is there sooner
  const gone = document.createElement('div');
  vi.spyOn(gone, 'getBoundingClientRect').mockReturnValue(beside);
  overlays.holdSecondTap(1000, gone);
  await nextFrame();
  const places = [tapped, centreOf(beside)];
  onTap.mockClear();

  vi.advanceTimersByTime(999);
  for (const place of places) await finger.tap(place);
  await finger.tap({ x: 200, y: 300 });
  await expect.poll(() => onTap).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(1);
  for (const place of places) await finger.tap(place);
  await expect.poll(() => onTap).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

function isHeld({ x, y }: { x: number; y: number }): boolean {
  return document.elementFromPoint(x, y)?.closest('button') === null;
}

const nextFrame = () => new Promise(requestAnimationFrame);

function centreOf({ x, y, width, height }: DOMRect) {
  return { x: x + width / 2, y: y + height / 2 };
}

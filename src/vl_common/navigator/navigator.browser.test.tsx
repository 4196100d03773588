import { useContext } from 'react';
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { finger } from '../../../tests/support/finger.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { takeIphone } from '../../../tests/support/takeIphone.ts';
import { Overlays } from '../component/overlay/Overlays.ts';
import { ClosePageContext } from '../component/page/ClosePageContext.ts';
import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import { followBackButton } from './followBackButton.ts';
import { NavigatorView, useIsCurrentPage } from './NavigatorView.tsx';
import { VLNavigator } from './VLNavigator.ts';

function Titled({ title }: { title: string }) {
  const state = useIsCurrentPage() ? 'on top' : 'covered';
  return <KnScaffold appBar={<KnAppBar title={title} />}>{`${title} is ${state}`}</KnScaffold>;
}

async function openPages(...titles: string[]) {
  const overlays = new Overlays();
  const navigator = new VLNavigator(overlays);
  void navigator.pushPage(<Titled title="Home" />, 'noAnimation');
  await showWidget(<NavigatorView navigator={navigator} />);
  const closed = vi.fn();
  for (const title of titles) {
    navigator.pushPage(<Titled title={title} />).then((result) => closed(title, result));
    await expect.element(page.getByText(`${title} is on top`)).toBeVisible();
  }
  return { overlays, navigator, closed };
}

const hidden = (text: string) => expect.element(page.getByText(text)).not.toBeInTheDocument();

test('a page gives its result, and the one below is as it was', async () => {
  const { navigator, closed } = await openPages('Circle');
  const home = page.getByText('Home is covered').element();
  await vi.waitFor(() => expect(home.closest('[inert]')).not.toBeNull());
  await navigator.pop('joined');
  expect(closed).toHaveBeenCalledExactlyOnceWith('Circle', 'joined');
  await expect.element(page.getByText('Home is on top')).toBeVisible();
  expect(await navigator.pop()).toBe(false);
});

test('a page that cannot be drawn is empty, and the one below is as it was', async () => {
  const { navigator } = await openPages();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const Broken = () => {
    throw new Error('This page has a fault');
  };
  void navigator.pushPage(<Broken />);
  await expect.element(page.getByText('Home is covered')).toBeInTheDocument();
  await navigator.pop();
  await expect.element(page.getByText('Home is on top')).toBeVisible();
});

test('a page takes neither taps nor keys while another one comes in above it, or leaves', async () => {
  const { navigator } = await openPages();
  const Start = () => <button type="button">Start</button>;
  void navigator.pushPage(<Start />, 'noAnimation');
  const start = page.getByRole('button', { name: 'Start' });
  await expect.element(start).toBeVisible();
  const button = start.element() as HTMLElement;
  const below = () => button.closest('[data-below]');
  void navigator.pushPage(<Titled title="Circle" />);
  await vi.waitFor(() => expect(below()).not.toBeNull());
  const isHeld = () => document.elementFromPoint(8, innerHeight / 2) === below();
  expect(isHeld()).toBe(true);
  button.focus();
  expect(document.activeElement).toBe(document.body);
  await vi.waitFor(() => expect(below()?.hasAttribute('inert')).toBe(true));
  const closing = navigator.pop();
  await vi.waitFor(() => expect(isHeld()).toBe(true));
  await closing;
  expect(below()).toBeNull();
});

test('a page that opens while another one closes covers those below it, too', async () => {
  const { navigator } = await openPages('Circle');
  const below = page.getByText('Home is covered').element();
  void navigator.pop();
  void navigator.pushPage(<Titled title="Chat" />, 'noAnimation');
  await expect.element(page.getByText('Chat is on top')).toBeVisible();
  await hidden('Circle is covered');
  await vi.waitFor(() => expect(below.closest('[inert]')).not.toBeNull());
});

test('the back button of a page closes it', async () => {
  await openPages('Circle');
  await page.getByRole('button').click();
  await hidden('Circle is on top');
  await expect.element(page.getByText('Home is on top')).toBeVisible();
});

test('a screen reader says where people are, and they go on where they left', async () => {
  const { navigator } = await openPages();
  const Circle = () => (
    <button type="button" onClick={() => navigator.pushPage(<Titled title="Members" />)}>
      Show members
    </button>
  );
  void navigator.pushPage(<Circle />);
  const button = page.getByRole('button', { name: 'Show members' });
  await button.click();
  await expect.element(page.getByText('Members is on top')).toBeVisible();
  await expect.element(page.getByRole('heading', { name: 'Members' })).toHaveFocus();
  expect(document.activeElement?.matches(':focus-visible')).toBe(false);
  await userEvent.keyboard('Hello');
  await navigator.pop();
  await expect.element(button).toHaveFocus();
  expect(button.element().matches(':focus-visible')).toBe(false);
});

test('a page that has work left closes itself, and no other', async () => {
  const { navigator } = await openPages('Circle');
  let closeProfile: (() => void) | undefined;
  const Profile = () => {
    closeProfile = useContext(ClosePageContext);
    return <Titled title="Profile" />;
  };
  void navigator.pushPage(<Profile />);
  await expect.element(page.getByText('Profile is on top')).toBeVisible();
  await navigator.pop();
  closeProfile?.();
  await expect.element(page.getByText('Circle is on top')).toBeVisible();
  expect(navigator.stack.entries.value).toHaveLength(2);
  expect(navigator.stack.isMoving).toBe(false);
});

test('a tap where a swipe would begin is for what lies there', async () => {
  await openPages('Circle');
  const home = page.getByText('Home is covered').element();
  await vi.waitFor(() => expect(home.closest('[data-covered]')).not.toBeNull());
  await finger.tap({ x: 5, y: 300 });
  const { x } = page.getByText('Circle is on top').element().getBoundingClientRect();
  expect(x).toBeLessThan(innerWidth / 10);
  const back = page.getByRole('button', { name: 'Back' }).element().getBoundingClientRect();
  await finger.tap({ x: back.x + 4, y: back.y + back.height / 2 });
  await hidden('Circle is on top');
});

test('a page takes the place of another, or all make room for the first', async () => {
  const { navigator, closed } = await openPages('Contact');
  void navigator.pushReplacement(<Titled title="Chat" />);
  await hidden('Contact is covered');
  expect(closed).toHaveBeenCalledExactlyOnceWith('Contact', undefined);
  await expect.element(page.getByText('Chat is on top')).toBeVisible();
  void navigator.pushPage(<Titled title="Members" />);
  await expect.element(page.getByText('Members is on top')).toBeVisible();
  await navigator.popToRoot();
  await expect.element(page.getByText('Home is on top')).toBeVisible();
  expect(navigator.stack.entries.value).toHaveLength(1);
});

test('whoever went home before a page came to replace theirs finds the way back', async () => {
  const { navigator } = await openPages('Contact');
  await navigator.pop();
  void navigator.pushReplacement(<Titled title="Chat" />);
  const home = page.getByText('Home is covered');
  await vi.waitFor(() => expect(home.element().closest('[data-covered]')).not.toBeNull());
  await navigator.pop();
  await expect.element(page.getByText('Home is on top')).toBeVisible();
});

test("the phone's back closes what lies above the page, then pages, however quick it is", async () => {
  const { navigator, overlays } = await openPages('Circle', 'Members');
  const close = vi.fn(() => forget());
  const forget = overlays.opened(close);
  followBackButton(navigator);
  const stepBack = () =>
    new Promise((resolve) => {
      addEventListener('popstate', resolve, { once: true });
      history.back();
    });
  await stepBack();
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  await expect.element(page.getByText('Members is on top')).toBeVisible();
  await stepBack();
  await stepBack();
  await expect.element(page.getByText('Home is on top')).toBeVisible();
});

describe('on an iPhone a page that rises is a sheet', () => {
  async function openSheet() {
    takeIphone();
    const { navigator } = await openPages();
    void navigator.pushPage(<Titled title="Settings" />, 'present');
    await expect.element(page.getByText('Settings is on top')).toBeVisible();
    return navigator;
  }

  /** How far below the edge of the screen the page begins, once nothing moves. */
  async function topOf(title: string): Promise<number> {
    await vi.waitFor(() => expect(document.getAnimations()).toEqual([]));
    const bar = page.getByText(title, { exact: true }).element().closest('header');
    return bar?.getBoundingClientRect().top ?? Number.NaN;
  }

  test('what is opened from it lies in it, unless it is for the whole screen', async () => {
    const navigator = await openSheet();
    const top = await topOf('Settings');
    expect(top).toBeGreaterThan(20);
    await expect.element(page.getByText('Home is covered')).toBeVisible();

    void navigator.pushPage(<Titled title="Theme" />);
    await expect.element(page.getByText('Theme is on top')).toBeVisible();
    expect(await topOf('Theme')).toBe(top);
    void navigator.pushPage(<Titled title="Film" />, 'fullscreenDialog');
    await expect.element(page.getByText('Film is on top')).toBeVisible();
    expect(await topOf('Film')).toBe(0);

    await page.getByRole('button', { name: 'Back' }).click();
    await expect.element(page.getByText('Theme is on top')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    await expect.element(page.getByText('Settings is on top')).toBeVisible();
    await page.getByRole('button', { name: 'Done' }).click();
    await expect.element(page.getByText('Home is on top')).toBeVisible();
  });

  test('a finger pulls it down', async () => {
    await openSheet();
    const y = (await topOf('Settings')) + 20;
    const x = innerWidth / 2;
    await finger.down({ x, y });
    await finger.move({ x, y: y + 20 });
    await finger.move({ x, y: innerHeight - 10 });
    await finger.up();
    await hidden('Settings is on top');
    await expect.element(page.getByText('Home is on top')).toBeVisible();
  });

  test('what takes the place of a page in it takes that of all of it', async () => {
    const navigator = await openSheet();
    void navigator.pushPage(<Titled title="Contact" />);
    await expect.element(page.getByText('Contact is on top')).toBeVisible();
    void navigator.pushReplacement(<Titled title="Chat" />);
    await hidden('Settings is covered');
    expect(await topOf('Chat')).toBe(0);
    await page.getByRole('button', { name: 'Back' }).click();
    await expect.element(page.getByText('Home is on top')).toBeVisible();
  });
});

import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { VideoControls } from './VideoControls.tsx';

/** Returns a player that plays nothing, but reports that it does. */
function madeUpPlayer(duration: number) {
  const player = document.createElement('video');
  const state = { paused: false, duration };
  const turn = (paused: boolean) => () => {
    state.paused = paused;
    player.dispatchEvent(new Event(paused ? 'pause' : 'play'));
  };
  Object.defineProperty(player, 'paused', { get: () => state.paused });
  Object.defineProperty(player, 'duration', { get: () => state.duration });
  player.pause = turn(true);
  player.play = async () => turn(false)();
  return player;
}

const nothing = () => {};
const bar = () => page.getByRole('slider');

test('the controls hide while a film plays, and a tap on it brings them back', async () => {
  const player = madeUpPlayer(3723);
  await showWidget(
    <VideoControls player={player} hidingDelay={50} onClose={nothing} onSave={nothing} />,
  );
  await expect.element(page.getByText('01:02:03')).toBeInTheDocument();
  await expect.element(bar()).not.toBeInTheDocument();
  await page.getByRole('button', { name: '[Video]' }).click();
  await expect.element(bar()).toBeVisible();
  expect(player.paused).toBe(true);
  await page.getByRole('button', { name: 'Play' }).click();
  expect(player.paused).toBe(false);
});

test('a film rests under the finger that looks for a place in it, and goes on from there', async () => {
  const player = madeUpPlayer(100);
  await showWidget(<VideoControls player={player} onClose={nothing} onSave={nothing} />);
  const slider = bar().element();
  slider.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(player.paused).toBe(true);
  slider.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  await vi.waitFor(() => expect(player.paused).toBe(false));
});

test('another entry pauses', async () => {
  const player = madeUpPlayer(100);
  const title = 'Toggle Video Src';
  await showWidget(
    <VideoControls player={player} pauseTitle={title} onClose={nothing} onSave={nothing} />,
  );
  await page.getByRole('button', { name: title }).click();
  expect(player.paused).toBe(true);
});

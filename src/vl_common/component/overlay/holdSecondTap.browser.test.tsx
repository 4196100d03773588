import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { finger, standstill } from '../../../../tests/support/finger.ts';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { NavigatorView } from '../../navigator/NavigatorView.tsx';
import { VLNavigator } from '../../navigator/VLNavigator.ts';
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

function centreOf({ x, y, width, height }: DOMRect) {
  return { x: x + width / 2, y: y + height / 2 };
}

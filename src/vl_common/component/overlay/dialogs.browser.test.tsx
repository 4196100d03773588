import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { finger } from '../../../../tests/support/finger.ts';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { takeIphone } from '../../../../tests/support/takeIphone.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { InputOptions } from './InputBottomSheet.tsx';
import { KnAlertAction } from './KnAlertAction.tsx';
import { KnAlertDialog } from './KnAlertDialog.tsx';
import { KnDialog } from './KnDialog.tsx';
import { KnPicker } from './KnPicker.tsx';

const BESIDE = { x: 8, y: 8 };
const opener = page.getByRole('button', { name: 'Opener' });

/** The app with a focused button, as after a tap on it. */
async function showPage() {
  const { overlays } = await showWidget(<button type="button">Opener</button>);
  await userEvent.tab();
  return overlays;
}

test('an alert answers with the chosen action, or with nothing', async () => {
  const overlays = await showPage();
  const dialog = page.getByRole('alertdialog', { name: 'Note' });
  const preferred = [KnAlertAction.cancel, { ...KnAlertAction.ok, isDefault: true }];
  async function answerAfter(
    leave: () => unknown,
    actions = [KnAlertAction.cancel, KnAlertAction.ok],
  ) {
    const answer = KnAlertDialog.show(overlays, actions, { content: 'Really?' });
    await expect.element(dialog).toBeVisible();
    await leave();
    await expect.element(dialog).not.toBeInTheDocument();
    await expect.element(opener).toHaveFocus();
    return answer;
  }

  expect(await answerAfter(() => page.getByText('OK').click())).toBe(true);
  expect(await answerAfter(() => userEvent.keyboard('{Enter}'))).toBe(false); // the first action has the focus
  expect(await answerAfter(() => userEvent.keyboard('{Enter}'), preferred)).toBe(true);
  expect(await answerAfter(() => userEvent.keyboard('{Escape}'))).toBeUndefined();
  expect(await answerAfter(() => finger.tap(BESIDE))).toBeUndefined();
  expect(await answerAfter(() => overlays.closeTop())).toBeUndefined();
});

test('an alert begins with its first words, whatever can be tapped below them', async () => {
  const overlays = await showPage();
  const content = [
    <p key="text">{'All chats are deleted. '.repeat(100)}</p>,
    <button key="copy" type="button" />,
  ];
  void KnAlertDialog.show(overlays, [KnAlertAction.cancel, KnAlertAction.ok], { content });
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  const words = page.getByText('All chats').element().parentElement;
  expect(words?.scrollHeight).toBeGreaterThan(words?.clientHeight ?? 0);
  expect(words?.scrollTop).toBe(0);
});

test('an alert that must be answered stays when people tap beside it', async () => {
  const overlays = await showPage();
  const answer = KnAlertDialog.show(overlays, [KnAlertAction.ok], {
    title: '',
    content: 'Circle deleted',
    barrierDismissible: false,
  });
  await expect.element(page.getByRole('alertdialog', { name: 'Alert' })).toBeVisible();
  await finger.tap(BESIDE);
  await page.getByText('OK').click();
  expect(await answer).toBe(true);
});

test('of two dialogs the one that came last goes first', async () => {
  const overlays = await showPage();
  const card = page.getByRole('dialog', { name: 'Card' });
  const alert = page.getByRole('alertdialog');
  const cardAnswer = KnDialog.show(overlays, 'Card', () => <button type="button">Inside</button>);
  await expect.element(page.getByText('Inside')).toHaveFocus();

  for (const leave of [
    () => userEvent.keyboard('{Escape}'),
    () => finger.tap(BESIDE),
    () => page.getByText('OK').click(),
    () => overlays.closeTop(),
  ]) {
    const answer = KnAlertDialog.show(overlays, [KnAlertAction.ok]);
    await expect.element(alert).toBeVisible();
    await leave();
    await answer;
    await expect.element(alert).not.toBeInTheDocument();
    await expect.element(card).toBeVisible();
    await expect.element(page.getByText('Inside')).toHaveFocus();
  }

  expect(overlays.closeTop()).toBe(true);
  expect(await cardAnswer).toBeUndefined();
  expect(overlays.closeTop()).toBe(false);
  await expect.element(opener).toHaveFocus();
});

test('a question after another has the focus, and gives it back to where people were', async () => {
  const overlays = await showPage();
  const chosen = KnPicker.show(overlays, [{ label: 'Delete', value: true }]);
  void chosen.then(() => KnAlertDialog.show(overlays, [KnAlertAction.cancel]));
  const choice = page.getByRole('button', { name: 'Delete' });
  await expect.element(choice).toBeVisible();
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(choice).not.toBeInTheDocument();
  await expect.element(page.getByText('Cancel')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(opener).toHaveFocus();
});

test('a picker gives the chosen value, and goes with a swipe down', async () => {
  const overlays = await showPage();
  const items = [
    { label: 'Delete', value: 'mine' },
    { label: 'Delete', value: 'all', isDestructive: true },
  ];
  const rows = page.getByRole('button', { name: 'Delete' });
  const second = rows.nth(1);
  const chosen = KnPicker.show(overlays, items);
  await expect.element(second).toBeVisible();
  await finger.tap(second.element());
  expect(await chosen).toBe('all');

  const none = KnPicker.show(overlays, items);
  await expect.element(second).toBeVisible();
  await finger.down(rows.first().element()); // elsewhere: the second half of a double tap is held back
  for (let y = innerHeight - 80; y < innerHeight; y += 8) await finger.move({ x: 200, y });
  await finger.up();
  expect(await none).toBeUndefined();
});

test('an input sheet stays until its text is accepted', async () => {
  const overlays = await showPage();
  const onConfirm = vi.fn<InputOptions['onConfirm']>();
  const answer = KnDialog.showInputDialog(overlays, {
    title: 'Join a circle',
    label: 'Relay address',
    onConfirm,
  });
  const field = page.getByRole('textbox', { name: 'Relay address' });
  await expect.element(field).toHaveFocus();

  await userEvent.keyboard('  {Enter}');
  await expect.element(page.getByText('Enter something first')).toBeVisible();
  expect(onConfirm).not.toHaveBeenCalled();

  onConfirm.mockResolvedValueOnce(false);
  await userEvent.keyboard('wss://a ');
  expect(page.getByText('Enter something first').query()).toBeNull();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('That didn’t work.')).toBeVisible();
  await expect.element(field).toHaveFocus();

  onConfirm.mockRejectedValueOnce(new Failure('SilentRelayError', 'Time Out'));
  await page.getByText('Continue').click();
  await expect.element(page.getByText('The relay isn’t answering')).toBeVisible();

  let accept = (_: boolean) => {};
  onConfirm.mockReturnValueOnce(new Promise((resolve) => (accept = resolve)));
  await page.getByText('Continue').click();
  await expect.element(field).toHaveAttribute('readonly');
  accept(true);
  expect(await answer).toBe('wss://a');
  expect(onConfirm.mock.lastCall?.[0]).toBe('wss://a');
});

test.for([
  ['stops in time', undefined],
  ['has come too far', 'wss://a'],
] as const)('a sheet that people close tells its work, which %s', async ([end, expected]) => {
  const overlays = await showPage();
  const onConfirm = async (_: string, isClosed: AbortSignal) => {
    await new Promise((resolve) => isClosed.addEventListener('abort', resolve));
    if (end === 'stops in time') isClosed.throwIfAborted();
    return true;
  };
  const options = { title: '', label: 'Relay address', initialValue: 'wss://a', onConfirm };
  const answer = KnDialog.showInputDialog(overlays, options);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox')).toHaveAttribute('readonly');
  await page.getByRole('button', { name: 'Close' }).click();
  expect(await answer).toBe(expected);
});

test('after typing in a sheet the focus is marked only for who came by keyboard', async () => {
  const overlays = await showPage();
  for (const come of [() => opener.click(), () => userEvent.keyboard('{Enter}')]) {
    await come();
    const wasMarked = opener.element().matches(':focus-visible');
    void KnDialog.showInputDialog(overlays, { title: '', label: 'Name', onConfirm: vi.fn() });
    await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus();
    await userEvent.keyboard('Ada');
    overlays.closeTop();
    await expect.element(opener).toHaveFocus();
    expect(opener.element().matches(':focus-visible')).toBe(wasMarked);
    await userEvent.tab({ shift: true });
    await userEvent.tab();
  }
});

test.each([
  ['side by side while they fit', 'Block', 0],
  ['below one another, the harmless one last, if they don’t', 'Delete for everybody', -1],
])('on an iPhone the answers stand %s', async (_, label, place) => {
  takeIphone();
  const overlays = await showPage();
  const question = 'Delete your chat with Ada, Ben and everybody else?';
  const answer = KnAlertDialog.confirm(overlays, { title: question, confirmText: label });
  const topOf = (text: string) => page.getByText(text).element().getBoundingClientRect().top;
  await expect.element(page.getByText(label)).toBeVisible();
  expect(Math.sign(topOf(label) - topOf('Cancel'))).toBe(place);
  const { scrollHeight, clientHeight } = page.getByText(question).element();
  expect(scrollHeight).toBe(clientHeight);
  await page.getByText(label).click();
  expect(await answer).toBe(true);
});

test('on an iPhone a picker has a button that leaves it without a choice', async () => {
  takeIphone();
  const overlays = await showPage();
  const none = KnPicker.show(overlays, [{ label: 'Camera', value: 'camera' }]);
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await none).toBeUndefined();
});

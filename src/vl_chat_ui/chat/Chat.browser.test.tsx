import { createRef } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { finger } from '../../../tests/support/finger.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnPopupMenu } from '../../vl_common/component/overlay/KnPopupMenu.tsx';
import { sampleRecorder } from '../input/InputVoicePage.samples.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import { sampleConfig, sampleMessage, sampleMoreItems } from './Chat.samples.tsx';
import { Chat, type ChatProps, type ChatState } from './Chat.tsx';

async function showChat(messages: UIMessage[] = [], changes: Partial<ChatProps> = {}) {
  const text$ = new ValueNotifier('');
  const onSendPressed = vi.fn(async (_: string) => true);
  const { draw } = await showWidget(null);
  const show = (now: UIMessage[]) =>
    draw(
      <main style={{ display: 'flex', height: 600 }}>
        <Chat
          messages={now}
          showAuthorNames
          atNewestMessage
          noMoreOlderMessages
          onLoadOlder={async () => {}}
          onLoadNewer={async () => {}}
          uiConfig={sampleConfig}
          inputText$={text$}
          onSendPressed={onSendPressed}
          {...changes}
        />
      </main>,
    );
  show(messages);
  return { text$, onSendPressed, show };
}

const field = page.getByRole('textbox', { name: 'Message' });
const sendButton = page.getByRole('button', { name: 'Send' });

test('a text goes out as it was typed, and only once', async () => {
  const { text$, onSendPressed } = await showChat();
  await field.click();
  await userEvent.keyboard('   {Enter}');
  expect(onSendPressed).not.toHaveBeenCalled();
  await expect.element(field).toHaveValue('   ');

  await userEvent.keyboard('Hello{Shift>}{Enter}{/Shift}Ada {Enter}{Enter}');
  expect(onSendPressed).toHaveBeenCalledExactlyOnceWith('   Hello\nAda ');
  await expect.element(field).toHaveValue('');

  text$.value = 'A draft';
  await expect.element(field).toHaveValue('A draft');
  await sendButton.dblClick();
  expect(onSendPressed.mock.calls.slice(1)).toEqual([['A draft']]);
  await expect.element(field).toHaveFocus();
  await expect.poll(() => sendButton.query()).toBeNull();
});

test('whoever presses “Send” with a key goes on writing', async () => {
  const { text$, onSendPressed } = await showChat();
  text$.value = 'Hello';
  await expect.element(sendButton).toBeVisible();
  (sendButton.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => onSendPressed).toHaveBeenCalledOnce();
  await userEvent.keyboard('Ada');
  expect(text$.value).toBe('Ada');
});

test('a second tap on “Send” opens no microphone, and sends what was typed since', async () => {
  const record = vi.fn(() => new Promise<never>(() => {}));
  const { text$, onSendPressed } = await showChat([], {
    voiceRecorder: sampleRecorder({ record }),
  });
  await field.click();
  await userEvent.keyboard('Hello');
  const { x, y, width, height } = sendButton.element().getBoundingClientRect();
  const thumb = { x: x + width / 2, y: y + height / 2 };
  await finger.tap(thumb);
  await expect.poll(() => onSendPressed).toHaveBeenCalledOnce();
  await finger.tap(thumb);
  await userEvent.keyboard('!');
  expect(text$.value).toBe('!');
  await finger.tap(thumb);
  await expect.poll(() => onSendPressed.mock.calls).toEqual([['Hello'], ['!']]);
  expect(record).not.toHaveBeenCalled();
});

test('a finger that still holds when a call ends its recording sends nothing as it leaves', async () => {
  const isCutOff = new ValueNotifier(false);
  const record = async () => ({
    seconds: new ValueNotifier(7),
    isCutOff,
    finish: async () => new Blob(),
    cancel: () => {},
  });
  const send = vi.fn(async () => {});
  const ref = createRef<ChatState>();
  const voiceRecorder = sampleRecorder({ record, send });
  await showChat([], { ref, voiceRecorder });
  ref.current?.changeInputType('voice');
  await expect.element(page.getByText('Hold to record')).toBeVisible();
  await finger.down(page.getByRole('button', { name: 'Record a voice message' }).first().element());
  await expect.poll(() => voiceRecorder.state.value.step).toBe('recording');
  await new Promise((resolve) => setTimeout(resolve, 1000)); // a long press, which is no click
  isCutOff.value = true;
  await expect.element(sendButton).toBeVisible();
  await finger.up();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(send).not.toHaveBeenCalled();
  await sendButton.click();
  await expect.poll(() => send).toHaveBeenCalledOnce();
});

test('the “+” has what is no text, and so has the panel until somebody types or reads on', async () => {
  const action = vi.fn();
  const inputMoreItems = sampleMoreItems.map((item) => ({ ...item, action }));
  const ref = createRef<ChatState>();
  await showChat([sampleMessage('Hello')], { inputMoreItems, ref });
  await page.getByRole('button', { name: 'Attach' }).click();
  await page.getByRole('menuitem', { name: 'Camera' }).click();
  await expect.poll(() => action).toHaveBeenCalledOnce();

  const entry = page.getByRole('button', { name: 'Photos' });
  ref.current?.changeInputType('more');
  await entry.click();
  expect(action).toHaveBeenCalledTimes(2);
  for (const place of [field, page.getByText('Hello')]) {
    ref.current?.changeInputType('more');
    await expect.element(entry).toBeVisible();
    await place.click();
    await expect.poll(() => entry.query()).toBeNull();
  }
});

test('files that are dragged into the chat are handed on, and texts go into the field', async () => {
  const onFilesDropped = vi.fn();
  await showChat([], { onFilesDropped });
  const drop = (dataTransfer: DataTransfer) =>
    ['dragover', 'drop'].map((type) =>
      field
        .element()
        .dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true })),
    );
  const text = new DataTransfer();
  text.setData('text/plain', 'A1');
  expect(drop(text)).toEqual([true, true]);
  expect(onFilesDropped).not.toHaveBeenCalled();

  const photos = ['lake.jpg', 'boat.jpg'].map((name) => new File(['…'], name));
  const dragged = new DataTransfer();
  for (const photo of photos) dragged.items.add(photo);
  expect(drop(dragged)).toEqual([false, false]);
  expect(onFilesDropped.mock.calls).toEqual([[photos]]);
});

test('a pasted picture is handed on, unless there is a text beside it', async () => {
  const onContentInserted = vi.fn();
  await showChat([], { onContentInserted });
  const picture = new File(['…'], 'image.png', { type: 'image/png' });
  const paste = (text?: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(picture);
    if (text) clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    return field.element().dispatchEvent(event);
  };
  expect(paste('A1')).toBe(true);
  expect(onContentInserted).not.toHaveBeenCalled();
  expect(paste()).toBe(false);
  expect(onContentInserted.mock.calls).toEqual([[picture]]);
});

test('what was not sent comes back, before what was typed meanwhile', async () => {
  const { text$, onSendPressed } = await showChat();
  const answers: ((isAccepted: boolean) => void)[] = [];
  onSendPressed.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  await field.click();
  await userEvent.keyboard('one{Enter}two{Enter}three');
  expect(onSendPressed.mock.calls).toEqual([['one'], ['two']]);
  answers[0]?.(true);
  answers[1]?.(false);
  await expect.element(field).toHaveValue('two\nthree');
  expect(text$.value).toBe('two\nthree');

  vi.spyOn(console, 'error').mockReturnValueOnce();
  onSendPressed.mockRejectedValue(new Error('The disk is full.'));
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue('two\nthree');
});

test('who comes back from another app is no further than before', async () => {
  const onInputFocusGained = vi.fn();
  await showChat([], { onInputFocusGained });
  await field.click();
  // What the browser tells while the field stays the active element.
  for (const type of ['focusout', 'focusin'])
    field.element().dispatchEvent(new FocusEvent(type, { bubbles: true }));
  expect(onInputFocusGained).toHaveBeenCalledOnce();
  (field.element() as HTMLElement).blur();
  await field.click();
  expect(onInputFocusGained).toHaveBeenCalledTimes(2);
});

test('Enter that ends a Japanese word does not send', async () => {
  const { onSendPressed } = await showChat();
  await field.click();
  const compose = (text: string) =>
    cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await compose('にほん');
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', code: 'Enter' });
  expect(onSendPressed).not.toHaveBeenCalled();
  await cdp().send('Input.insertText', { text: '日本' });
  // Some browsers tell of the key only now.
  const late = { key: 'Enter', code: 'Enter', keyCode: 229, bubbles: true, cancelable: true };
  field.element().dispatchEvent(new KeyboardEvent('keydown', late));
  expect(onSendPressed).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(onSendPressed).toHaveBeenCalledExactlyOnceWith('日本');

  await compose('か');
  await sendButton.click();
  expect(onSendPressed).toHaveBeenLastCalledWith('か');
  await expect.element(field).toHaveValue('');
});

test('a text shows as it is, with links that can be tapped', async () => {
  const onLinkTap = vi.fn();
  const text = '<script>alert(1)</script> <b>example.com</b>\nمرحبا https://example.com/a.';
  await showChat([sampleMessage(text)], { uiConfig: { ...sampleConfig, onLinkTap } });
  await expect.element(page.getByText(text)).toBeVisible();
  await page.getByRole('link', { name: 'https://example.com/a' }).click();
  expect(onLinkTap).toHaveBeenCalledExactlyOnceWith('https://example.com/a');
});

test.each([true, false])(
  'where links to Nostr can be opened (%s), they are links',
  async (isLink) => {
    const text = 'nostr:npub1qqqqqqqq';
    await showChat([sampleMessage(text)], {
      uiConfig: { ...sampleConfig, opensNostrLink: () => isLink },
    });
    await expect.element(page.getByText(text)).toBeVisible();
    expect(page.getByRole('link').elements()).toHaveLength(isLink ? 1 : 0);
  },
);

test('a bubble that cuts its text opens the whole, by length or by lines', async () => {
  const onMessageTap = vi.fn();
  const short = sampleMessage('Just right '.padEnd(4000, '.'));
  const long = sampleMessage(`${'Too long '.padEnd(3990, '.')} https://example.com`);
  const high = sampleMessage('Too high\n'.repeat(401));
  const merry = sampleMessage('😀'.repeat(2001));
  await showChat([merry, high, long, short], { uiConfig: { ...sampleConfig, onMessageTap } });
  await page.getByText('Just right').click();
  expect(onMessageTap).not.toHaveBeenCalled();
  expect(page.getByRole('link').query()).toBeNull();
  for (const message of [long, high, merry]) {
    const row = page.elementLocator(document.querySelector(`[data-id="${message.id}"]`) as Element);
    await row.getByRole('button', { name: 'Read more' }).click();
    expect(onMessageTap).toHaveBeenLastCalledWith(message);
  }
});

test('who has written a message, and when, is read before its text', async () => {
  const createdAt = new Date(2026, 0, 5, 9, 7).getTime();
  const mine = sampleMessage('Hello Ada', { createdAt, isMe: true });
  await showChat([mine, sampleMessage('Hello', { createdAt })]);
  const bubble = (text: string) => page.getByText(text, { exact: true }).element().parentElement;
  expect(bubble('Hello')).toHaveTextContent('Ada Lind, 09:07Hello');
  expect(bubble('Hello Ada')).toHaveTextContent('You, 09:07Hello Ada');
});

test.each(['ContextMenu', 'Enter'])('the menu of a message opens with a key (%s)', async (key) => {
  const onTap = vi.fn();
  const contextMenuBuilder: ChatProps['uiConfig']['contextMenuBuilder'] = (_, bubble) => (
    <KnPopupMenu trigger="longPress" items={[{ title: 'Copy', onTap }]}>
      {bubble}
    </KnPopupMenu>
  );
  const uiConfig = { ...sampleConfig, contextMenuBuilder };
  await showChat([sampleMessage('Mine', { isMe: true })], { uiConfig });
  await field.click();
  await userEvent.tab({ shift: true });
  await userEvent.keyboard(`{${key}}`);
  await expect.element(page.getByRole('menuitem', { name: 'Copy' })).toBeVisible();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => onTap).toHaveBeenCalledOnce();
});

test('whoever deletes a message with a key goes on at the next one', async () => {
  const newest = sampleMessage('Newest');
  const oldest = sampleMessage('Oldest');
  const { show } = await showChat([newest, sampleMessage('Between'), oldest]);
  await field.click();
  for (let i = 0; i < 2; i++) await userEvent.tab({ shift: true });
  const isAt = (text: string) =>
    expect.poll(() => document.activeElement?.textContent).toContain(text);
  await isAt('Between');
  show([newest, oldest]);
  await isAt('Newest');
  show([oldest]);
  await isAt('Oldest');
});

test.each([
  ['another app', () => document.dispatchEvent(new Event('visibilitychange'))],
  ['a locked screen', () => dispatchEvent(new Event('focus'))],
])(
  'whoever returns from %s on another day reads that a message is from yesterday',
  async (_, comeBack) => {
    const createdAt = new Date(2026, 0, 5, 18, 0).getTime();
    vi.useFakeTimers({ toFake: ['Date'], now: createdAt });
    onTestFinished(() => void vi.useRealTimers());
    await showChat([sampleMessage('Hello', { createdAt })]);
    await expect.element(page.getByText('18:00', { exact: true })).toBeVisible();
    vi.setSystemTime(new Date(2026, 0, 6, 8, 0));
    comeBack();
    await expect.element(page.getByText('Jan 5, 18:00')).toBeVisible();
  },
);

test('a swipe to the left answers a message that has been sent', async () => {
  const onSwipeToReply = vi.fn();
  const sent = sampleMessage('Swipe me');
  const failed = sampleMessage('Not me', { status: 'error', isMe: true });
  await showChat([failed, sent], { uiConfig: { ...sampleConfig, onSwipeToReply } });

  async function swipe(text: string, ...distances: number[]) {
    const { x, y } = page.getByText(text).element().getBoundingClientRect();
    const start = { x: x + 20, y: y + 10 };
    await finger.down(start);
    for (const distance of distances) await finger.move({ x: start.x - distance, y: start.y });
    await finger.up();
  }
  await swipe('Swipe me', 20, 50);
  await swipe('Swipe me', -80);
  await swipe('Swipe me', 20, 70, 30);
  await swipe('Not me', 20, 80);
  expect(onSwipeToReply).not.toHaveBeenCalled();
  await swipe('Swipe me', 20, 70);
  await expect.poll(() => onSwipeToReply.mock.calls).toEqual([[sent]]);
});

test('where nobody can write there is a button instead of the field', async () => {
  const onTap = vi.fn();
  await showChat([], { bottomHintParam: { text: 'Join group', onTap } });
  expect(field.query()).toBeNull();
  await page.getByRole('button', { name: 'Join group' }).click();
  expect(onTap).toHaveBeenCalledOnce();
});

test('where nobody ever writes a sentence says so', async () => {
  await showChat([], { bottomHintParam: { text: 'You can only read here' } });
  expect(field.query()).toBeNull();
  expect(page.getByRole('button').query()).toBeNull();
  await expect.element(page.getByText('You can only read here')).toBeVisible();
});

test('a message that cannot be drawn leaves all others where they are', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const customMessageBuilder = () => {
    throw new Error('What is this?');
  };
  const broken = { ...sampleMessage(''), type: 'custom', metadata: {} } as const;
  const messages = [sampleMessage('Bye'), broken, sampleMessage('Hello')];
  await showChat(messages, { uiConfig: { ...sampleConfig, customMessageBuilder } });
  for (const text of ['Hello', 'Bye']) await expect.element(page.getByText(text)).toBeVisible();
  expect(log).toHaveBeenCalled();
  log.mockRestore();
});

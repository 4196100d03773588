import { expect, test } from 'vitest';
import { onlyWithStyle } from '../../../tests/support/onlyWithStyle.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import { sampleConfig, sampleMessage } from './Chat.samples.tsx';
import { ChatList, type ChatListProps, type ChatListState } from './ChatList.tsx';

const PAGE = 15;
const MOST = 60;

/** Messages 0 to 199, of which some are loaded, on a screen of 400 × 600. */
async function openChat(from: number, to: number, changes: Partial<ChatListProps> = {}) {
  const list = { current: null as ChatListState | null };
  const stored = Array.from({ length: 200 }, (_, i) => {
    const text = `${i} ${'word '.repeat((i * 7) % 40)}`;
    return sampleMessage(text, { id: `${i}`, remoteId: `event ${i}`, createdAt: i * 60_000 });
  });
  const loaded = { from, to };
  const view = await showWidget(null);

  const asked: { older?: () => void; newer?: () => void } = {};

  function show(window: Partial<typeof loaded> = {}, arrived: UIMessage[] = []) {
    Object.assign(loaded, window);
    const messages = [...stored.slice(loaded.from, loaded.to), ...arrived].toReversed();
    view.draw(
      <div style={{ display: 'flex', width: 400, height: 600 }}>
        <ChatList
          ref={list}
          messages={messages}
          showAuthorNames
          atNewestMessage={loaded.to === stored.length}
          noMoreOlderMessages={loaded.from === 0}
          onLoadOlder={() => new Promise((resolve) => (asked.older = resolve))}
          onLoadNewer={() => new Promise((resolve) => (asked.newer = resolve))}
          uiConfig={sampleConfig}
          {...changes}
        />
      </div>,
    );
  }

  /** Loads the page that the list asks for, and checks that the rows on the screen do not move. */
  async function turnPage(end: 'older' | 'newer') {
    await expect.poll(() => asked[end]).toBeDefined();
    const before = onScreen();
    const kept = rows().at(end === 'older' ? 0 : -1);
    const to = Math.min(stored.length, loaded.to + PAGE);
    if (end === 'older') show({ from: Math.max(0, loaded.from - PAGE) });
    else show({ to, from: Math.max(loaded.from, to - MOST) });
    asked[end]?.();
    asked[end] = undefined;
    await expect.poll(() => rows().length).toBe(loaded.to - loaded.from);
    await settled();
    expect(onScreen()).toMatchObject(before);
    // A row that was drawn anew would lose what plays or is open in it.
    expect(kept?.isConnected).toBe(true);
  }
  show();
  return { show, list, loaded, asked, turnPage };
}

const rows = () => [...document.querySelectorAll<HTMLElement>('[data-id]')];
const row = (id: string) => rows().find((one) => one.dataset.id === id);
const scroller = () => rows()[0]?.closest('[class*=scroller]') as HTMLElement;
const view = () => scroller().getBoundingClientRect();

/** The ids on the screen, and where they stand. */
function onScreen(): Record<string, number> {
  const { top, bottom } = view();
  const seen = rows().filter((one) => {
    const box = one.getBoundingClientRect();
    return box.bottom > top && box.top < bottom;
  });
  return Object.fromEntries(
    seen.map((one) => [`id ${one.dataset.id}`, one.getBoundingClientRect().top]),
  );
}

/** Waits until the browser has drawn: only then rows move. */
async function settled(): Promise<void> {
  for (let i = 0; i < 5; i++) await new Promise(requestAnimationFrame);
}

async function scrollTo(top: number): Promise<void> {
  scroller().scrollTop = top;
  await settled();
}

test('older pages are asked for three screens ahead, and nothing moves when they come', async () => {
  const chat = await openChat(30, 90);
  await expect.poll(() => rows().length).toBe(60);
  // A list whose first rows are just drawn is short, and may have asked.
  chat.asked.older?.();
  chat.asked.older = undefined;
  await scrollTo(-scroller().scrollHeight + 2500);
  expect(chat.asked.older).toBeUndefined();
  await scrollTo(-scroller().scrollHeight + 2300);
  while (chat.loaded.from > 0) {
    await chat.turnPage('older');
    await scrollTo(-scroller().scrollHeight);
  }
  expect(onScreen()).toHaveProperty(['id 0']);
  expect(chat.asked.older).toBeUndefined();
});

test('a reader further up is not moved by what comes, changes or goes', async () => {
  const chat = await openChat(150, 200);
  await scrollTo(-900);
  const before = onScreen();
  const arrived = Array.from({ length: 100 }, (_, i) => sampleMessage(`new ${i}`));
  for (const messages of [arrived.slice(0, 1), arrived, arrived.slice(50), []]) {
    chat.show({}, messages);
    await expect.poll(() => rows().length).toBe(50 + messages.length);
    await settled();
    expect(onScreen()).toMatchObject(before);
  }
  for (const one of [rows().at(-1), rows()[0]]) if (one) one.style.height = '500px';
  await settled();
  expect(onScreen()).toMatchObject(before);
});

test('it tells which messages people see, also after a way and when others come', async () => {
  let seen: string[] = [];
  const onMessagesSeen = (ids: ReadonlySet<string>) => {
    seen = [...ids].map((id) => `id ${id}`).sort();
  };
  const chat = await openChat(100, 200, { onMessagesSeen });
  const isTold = () => expect.poll(() => seen).toEqual(Object.keys(onScreen()).sort());
  for (const top of [-3000, -900, -3000, 0]) {
    await scrollTo(top);
    await isTold();
  }
  const news = sampleMessage('new', { createdAt: 199.5 * 60_000 });
  chat.show({}, [news]);
  await isTold();
  expect(seen).toContain(`id ${news.id}`);
});

test('at the newest end one sees what comes, and always what one writes', async () => {
  const chat = await openChat(150, 200);
  await scrollTo(-60);
  const news = sampleMessage('new');
  chat.show({}, [news]);
  await settled();
  expect(scroller().scrollTop).toBe(0);
  expect(onScreen()).toHaveProperty([`id ${news.id}`]);

  await scrollTo(-900);
  const own = { ...sampleMessage('own'), isMe: true, remoteId: undefined };
  chat.show({}, [news, own]);
  await settled();
  expect(onScreen()).toHaveProperty([`id ${own.id}`]);
});

test('after a jump into the past newer pages come, also without a move', async () => {
  const chat = await openChat(50, 75);
  while (chat.loaded.to < 200) {
    await scrollTo(0);
    await chat.turnPage('newer');
  }
  await scrollTo(0);
  expect(onScreen()).toHaveProperty(['id 199']);
});

test('in Safari, too, the reader stays where new and larger messages push', async () => {
  onlyWithStyle('overflow-anchor: none');
  const chat = await openChat(150, 185);
  await scrollTo(0);
  await chat.turnPage('newer');

  await scrollTo(-900);
  const before = onScreen();
  chat.show({}, [sampleMessage('new')]);
  await settled();
  rows().at(-1)?.style.setProperty('height', '500px');
  await settled();
  expect(onScreen()).toMatchObject(before);
});

function isInTheMiddle(id: string): boolean {
  const box = row(id)?.getBoundingClientRect();
  return box !== undefined && Math.abs(box.top + box.bottom - view().top - view().bottom) <= 2;
}

test('a message is brought to the middle by either of its ids, also before it is drawn', async () => {
  const chat = await openChat(150, 200, { anchorMsgId: '160' });
  await expect.poll(() => isInTheMiddle('160')).toBe(true);
  chat.list.current?.scrollToMessage('event 180');
  await expect.poll(() => isInTheMiddle('180')).toBe(true);
  expect(row('180')?.getAnimations()).toHaveLength(1);

  chat.list.current?.scrollToMessage('20');
  chat.show({ from: 5, to: 40 });
  await expect.poll(() => isInTheMiddle('20')).toBe(true);

  const before = onScreen();
  chat.list.current?.scrollToMessage('nowhere');
  await settled();
  expect(onScreen()).toMatchObject(before);
});

test('whoever is led to a message by a button goes on there, and a finger stays in the field', async () => {
  const chat = await openChat(0, 60);
  await expect.poll(() => rows().length).toBe(60);
  const focused = () => document.activeElement?.closest('[data-id]');
  for (const [tag, id] of [
    ['input', undefined],
    ['button', '20'],
  ] as const) {
    const from = document.body.appendChild(document.createElement(tag));
    from.focus();
    chat.list.current?.scrollToMessage('20');
    await expect.poll(() => isInTheMiddle('20')).toBe(true);
    expect(focused()?.getAttribute('data-id')).toBe(id);
    from.remove();
  }
});

test('a message is brought to the middle also after people have turned their phone', async () => {
  const chat = await openChat(0, 200, { onMessagesSeen() {} });
  await expect.poll(() => rows().length).toBe(200);
  await expect.poll(() => document.querySelector('[data-skippable]')).not.toBeNull();
  scroller().parentElement?.style.setProperty('width', '700px');
  for (const id of ['10', '150', '60']) {
    await settled();
    chat.list.current?.scrollToMessage(id);
    await settled();
    expect(isInTheMiddle(id), id).toBe(true);
  }
});

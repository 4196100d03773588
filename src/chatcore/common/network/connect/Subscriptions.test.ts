import { expect, onTestFinished, test, vi } from 'vitest';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { type Script, ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { Connect } from '../Connect.ts';
import { RelayKind } from '../RelayKind.ts';

const note = async (content: string, kind = 9, createdAt?: number) =>
  Event.toJson(await Event.from({ kind, content, createdAt }, await newSigner()));

async function connectTo(...scripts: (Script | undefined)[]) {
  const relays = await Promise.all(scripts.map((script) => ScriptedRelay.start(script)));
  const connect = await newConnect();
  const urls = relays.map(({ url }) => url);
  await Promise.all(urls.map((url) => connect.connect(url, RelayKind.circleRelay)));
  return { connect, relays, urls };
}

/** What a subscription hears, in its order. */
function listen(connect: Connect, urls: string[], closeSubscription = true) {
  const heard: string[] = [];
  const id = connect.addSubscriptions(
    Object.fromEntries(urls.map((url) => [url, [{ kinds: [0, 9] }]])),
    ({ content }) => {
      heard.push(content);
    },
    {
      closeSubscription,
      eoseCallBack: ({ status }, url, unfinished) => {
        const names = unfinished.map((other) => urls.indexOf(other)).join();
        heard.push(
          `${urls.indexOf(url)} ${status ? 'done' : 'failed'}, missing ${names || 'none'}`,
        );
      },
      closedCallBack: () => heard.push('closed'),
    },
  );
  return { id, heard };
}

test('nine questions at a time, and the next when one has its answer', async () => {
  const { connect, relays, urls } = await connectTo(undefined);
  const [relay] = relays as [ScriptedRelay];
  for (let i = 0; i < 20; i++) listen(connect, urls);
  await eventually(() => expect(relay.heard).toHaveLength(9));
  const [first, second, third] = relay.heardOf('REQ');
  for (const id of [first, second, third]) relay.say('EOSE', id);
  await eventually(() => expect(relay.heardOf('REQ')).toHaveLength(12));
  expect(relay.heardOf('CLOSE')).toEqual([first, second, third]);
});

test.for([
  ['in a notice', () => ['NOTICE', 'ERROR: too many concurrent REQs']],
  ['in its refusal', (id) => ['CLOSED', id, 'error: too many subscriptions']],
] as const satisfies [string, (id: string) => unknown[]][])(
  'a relay that says only %s how few questions it takes gets no more from then on',
  async ([, refusal]) => {
    const open = new Set<string>();
    let refused = 0;
    const { connect, urls } = await connectTo((say, type, id) => {
      if (type === 'CLOSE') open.delete(id);
      if (type !== 'REQ') return;
      if (open.size < 4) {
        open.add(id);
        setTimeout(() => say('EOSE', id), 50);
      } else {
        refused++;
        say(...refusal(id));
      }
    });
    const questions = Array.from({ length: 20 }, () => listen(connect, urls));
    const done = () => questions.filter(({ heard }) => heard[0]?.includes('done'));
    await eventually(() => expect(done()).toHaveLength(20));
    expect(refused).toBe(5);
  },
);

test('a relay that had too few places for a moment gets as many questions as before a minute later', async () => {
  const { connect, relays, urls } = await connectTo(undefined);
  const [relay] = relays as [ScriptedRelay];
  const asked = () => relay.heardOf('REQ') as string[];
  for (let i = 0; i < 20; i++) listen(connect, urls);
  await eventually(() => expect(asked()).toHaveLength(9));
  for (const id of asked().slice(2)) relay.say('CLOSED', id, 'error: too many concurrent REQs');
  relay.say('EOSE', asked()[0]);
  relay.say('EOSE', asked()[1]);
  await eventually(() => expect(asked()).toHaveLength(10));
  const now = performance.now();
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now + 60_000);
  onTestFinished(() => clock.mockRestore());
  relay.say('EOSE', asked()[9]);
  await eventually(() => expect(asked()).toHaveLength(19));
});

test('a relay that drops frames gets the open question again, and ends only where it lacks places', async () => {
  const { connect, relays, urls } = await connectTo(undefined);
  const [relay] = relays as [ScriptedRelay];
  for (let i = 0; i < 2; i++) listen(connect, urls);
  await eventually(() => expect(relay.heardOf('REQ')).toHaveLength(2));
  const [ended, open] = relay.heardOf('REQ');
  relay.say('EOSE', ended);
  await eventually(() => expect(relay.heardOf('CLOSE')).toEqual([ended]));
  relay.say('NOTICE', 'rate limited');
  await eventually(() => expect(relay.heardOf('REQ')).toEqual([ended, open, open]));
  expect(relay.heardOf('CLOSE')).toEqual([ended]);
  relay.say('NOTICE', 'ERROR: too many concurrent REQs');
  await eventually(() => expect(relay.heardOf('REQ')).toEqual([ended, open, open, open]));
  expect(relay.heardOf('CLOSE')).toEqual([ended, ended]);
});

test('each relay ends by itself, after its last event', async () => {
  const events = [await note('One'), await note('Two')];
  const answer: Script = (say, type, id) => {
    if (type !== 'REQ') return;
    for (const event of events) say('EVENT', id, event);
    say('EOSE', id);
  };
  const { connect, relays, urls } = await connectTo(answer, undefined, undefined);
  const { heard } = listen(connect, urls);
  await eventually(() => expect(heard).toEqual(['One', 'Two', '0 done, missing 1,2']));
  for (const caller of relays[1]?.callers ?? []) caller.terminate();
  await eventually(() => expect(heard.at(-1)).toBe('1 failed, missing 2'));
  relays[2]?.say('CLOSED', relays[2].heardOf('REQ')[0], 'error: too busy');
  await eventually(() => expect(heard.at(-1)).toBe('2 failed, missing none'));
});

test('what stays open is live until somebody ends it', async () => {
  const { connect, relays, urls } = await connectTo(undefined, undefined);
  const [relay, other] = relays as [ScriptedRelay, ScriptedRelay];
  const notices: string[] = [];
  connect.noticeCallBack = (notice) => notices.push(notice);
  const { id, heard } = listen(connect, urls, false);
  await eventually(() => expect(other.heardOf('REQ')).toEqual([id]));
  relay.say('EOSE', id);
  const answer = JSON.stringify({ kind: 20300, content: '{}' });
  relay.say('NOTICE', answer);
  relay.say('NOTICE', 'Slow down');
  relay.say('EVENT', id, await note('News'));
  await eventually(() => expect(heard).toEqual(['0 done, missing 1', 'News']));
  expect(notices).toEqual([answer, 'Slow down']);

  // It may be about anything.
  other.say('NOTICE', 'Slow down');
  other.say('EOSE', id);
  await eventually(() => expect(heard.at(-1)).toBe('1 done, missing none'));
  relay.say('CLOSED', id, 'error: shutting down');
  await eventually(() => expect(heard.at(-1)).toBe('closed'));
  connect.closeRequests(id);
  await eventually(() => expect(other.heardOf('CLOSE')).toEqual([id]));
  expect(relay.heardOf('CLOSE')).toEqual([]);
});

test('a relay that says nothing is given up after some heartbeats, and checked', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { connect, relays, urls } = await connectTo(undefined);
  const { heard } = listen(connect, urls);
  vi.advanceTimersByTime(10_000);
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(5000);
  expect(heard).toEqual(['0 failed, missing none']);
  await eventually(() => expect(relays[0]?.heardOf('PING')).toHaveLength(1));
});

test.for([
  ['has much to say is waited for', -3600, ['Chat', 'Chat']],
  ['tells only what comes is given up', 3600, ['Chat', 'Chat', '0 failed, missing none']],
] as const)('a relay that %s', async ([, age, expected]) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { connect, relays, urls } = await connectTo(undefined);
  const { id, heard } = listen(connect, urls, false);
  for (const count of [1, 2]) {
    vi.advanceTimersByTime(5000);
    relays[0]?.say('EVENT', id, await note('Chat', 9, Math.floor(Date.now() / 1000) + age));
    await eventually(() => expect(heard).toHaveLength(count));
  }
  vi.advanceTimersByTime(5000);
  expect(heard).toEqual(expected);
});

test('on a slow network a relay that is still sending much has time for all other answers', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { connect, relays, urls } = await connectTo(undefined);
  const [relay] = relays as [ScriptedRelay];
  const long = listen(connect, urls);
  const short = listen(connect, urls);
  const event = await Event.from({ kind: 9, content: 'Hi' }, await newSigner());
  const answer = connect.sendEvent(event, { toRelays: urls });
  const anHourAhead = Math.floor(Date.now() / 1000) + 3600; // on its author's clock
  for (let count = 1; count < 7; count++) {
    relay.say('EVENT', long.id, await note('Chat', 9, anHourAhead));
    await eventually(() => expect(long.heard).toHaveLength(count));
    vi.advanceTimersByTime(5000);
  }
  relay.say('EOSE', short.id);
  relay.say('OK', event.id, true, '');
  expect(await answer).toMatchObject({ status: true });
  await eventually(() => expect(short.heard).toEqual(['0 done, missing none']));
});

test('several relays bring an event once, and a forged copy keeps none out', async () => {
  const { connect, relays, urls } = await connectTo(undefined, undefined, undefined);
  const { id, heard } = listen(connect, urls, false);
  const [genuine, profile] = [await note('Genuine'), await note('A profile', 0)];
  const copies = [{ ...genuine, content: 'Forged' }, { ...genuine, sig: profile.sig }, genuine];
  // Looks like the genuine one at first, and is another one in the end.
  const disguised = JSON.stringify(await note('Disguised')).replace('{', `{"id":"${genuine.id}",`);
  for (const caller of relays[0]?.callers ?? []) caller.send(`["EVENT","${id}",${disguised}]`);
  for (const [i, relay] of relays.entries()) {
    relay.say('EVENT', id, copies[i]);
    relay.say('EVENT', id, profile);
    relay.say('EOSE', id);
  }
  await eventually(() => expect(heard.filter((text) => text.includes('done'))).toHaveLength(3));
  expect(heard.filter((text) => text === 'Genuine')).toHaveLength(1);
  expect(heard.filter((text) => text === 'A profile')).toHaveLength(3);
  expect(heard.filter((text) => text === 'Disguised')).toHaveLength(1);
  expect(heard).toHaveLength(8);
});

test('a relay that brings an event to the wrong place keeps it from nobody', async () => {
  const { connect, relays, urls } = await connectTo(undefined, undefined);
  const [liar, honest] = relays as [ScriptedRelay, ScriptedRelay];
  const bob = await newSigner();
  const tags = [['p', 'ann']];
  const event = Event.toJson(await Event.from({ kind: 9, tags, content: 'For Ann' }, bob));
  const receive = vi.fn();
  const filters = [
    { ids: ['0'.repeat(64)] },
    { authors: ['1'.repeat(64)], kinds: [9] },
    { authors: [bob.publicKey], kinds: [7] },
    { '#p': ['eve'], since: 1, limit: 5 },
    { '#h': ['ann'] },
  ];
  for (const filter of filters) {
    liar.say('EVENT', connect.addSubscription([filter], receive, { relays: urls }), event);
  }
  const { id, heard } = listen(connect, urls);
  liar.say('EOSE', id);
  await eventually(() => expect(heard).toEqual(['0 done, missing 1']));
  honest.say('EVENT', id, event);
  await eventually(() => expect(heard).toContain('For Ann'));
  expect(receive).not.toHaveBeenCalled();
});

test('rubbish disturbs nobody', async () => {
  const { connect, relays, urls } = await connectTo(undefined);
  const [relay] = relays as [ScriptedRelay];
  const { id, heard } = listen(connect, urls);
  const event = await note('Good');
  const rubbish = [
    '',
    'EVENT',
    '[',
    '{}',
    '["EVENT"]',
    `["EVENT","${id}",{}]`,
    `["EVENT","${id}",{"id":"${'0'.repeat(64)}","created_at":1}]`,
    `["EVENT","${id}",${JSON.stringify({ ...event, tags: 5 })}]`,
    `["EVENT","${'1'.repeat(64)}",${JSON.stringify(event)}]`,
    '["EOSE"]',
    '["EOSE",{"__proto__":5}]',
    '["CLOSED",5,null]',
    '["OK",1,2,3]',
    '["NOTICE"]',
    '["AUTH",[]]',
    `["${'['.repeat(100_000)}`,
  ];
  for (const caller of relay.callers) {
    for (const frame of rubbish) caller.send(frame);
    caller.send(Buffer.from(JSON.stringify(['EOSE', id])));
  }
  relay.say('EVENT', id, event);
  relay.say('EOSE', id);
  await eventually(() => expect(heard).toEqual(['Good', '0 done, missing none']));
});

test('with no relay, or none any more, the answer is a failure', async () => {
  const { connect, urls } = await connectTo(undefined);
  const results: unknown[] = [];
  const eoseCallBack = (...result: unknown[]) => void results.push(result);
  const first = listen(connect, urls);
  connect.closeAllConnects();
  expect(first.heard).toEqual(['0 failed, missing none']);
  const late = listen(connect, urls);
  await eventually(() => expect(late.heard).toEqual(['0 failed, missing none']));
  const relays = ['', 'https://example.com'];
  expect(connect.addSubscription([{}], () => {}, { relays, eoseCallBack })).toBe('');
  expect(results).toEqual([
    [{ eventId: '', status: false, message: 'no relays connected' }, '', []],
  ]);
});

test('what a worker could not read is asked for again', async () => {
  const relay = await ScriptedRelay.start();
  const readFrames = vi.fn().mockRejectedValue(new Error('The worker has ended'));
  const connect = await newConnect({ readFrames });
  await connect.connect(relay.url, RelayKind.dm);
  const { id, heard } = listen(connect, [relay.url], false);
  relay.say('EVENT', id, await note('Lost'));
  relay.say('EVENT', id, await note('Lost too'));
  relay.say('EOSE', id);
  await eventually(() => expect(heard).toEqual(['0 failed, missing none']));
  expect(await connect.waitForRelayConnection({ relay: relay.url })).toBe(true);
});

import { expect, onTestFinished, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { startPeers } from '../../../../../dev/startPeers.ts';
import { newDevice } from '../../../../../tests/clients/newDevice.ts';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { MoodyRelay } from '../../../../../tests/support/MoodyRelay.ts';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { type Script, ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../../nostr/Event.ts';
import { RelayKind } from '../RelayKind.ts';

const MEGABYTE = 2 ** 20;

const answer: Script = (say, type, id) => type === 'PING' && say('PONG', id);
const knowOnlyTheProtocol: Script = (say, type, id) => type === 'REQ' && say('EOSE', id);
const complain: Script = (say) => say('NOTICE', 'What is this?');
const speakOfElse: Script = (say) => say('NOTICE', '{"kind":20300}');

test.for<[name: string, script: Script, isAnswer: boolean]>([
  ['answers', answer, true],
  ['knows no pings, and does not say so', knowOnlyTheProtocol, true],
  ['complains', complain, true],
  ['speaks of something else', speakOfElse, false],
])('a relay that %s', async ([, script, isAnswer]) => {
  const { url } = await ScriptedRelay.start(script);
  const connect = await newConnect();
  const [expected, patience] = isAnswer ? [expect.any(Number), 10_000] : [undefined, 100];
  expect(await connect.testRelayLatency(url, patience)).toEqual(expected);
  await connect.connect(url, RelayKind.dm);
  expect(await connect.testRelayLatency(url, patience)).toEqual(expected);
});

test('nobody there is no answer', async () => {
  const connect = await newConnect();
  expect(await connect.testRelayLatency('ws://127.0.0.1:9')).toBeUndefined();
  expect(await connect.testRelayLatency('no address')).toBeUndefined();
});

test('back in the app, dead relays are called at once, and the others are left alone', async () => {
  const start = (script: Script) => ScriptedRelay.start(script);
  const alive = await start(answer);
  const curt = await start(knowOnlyTheProtocol);
  const [cut, gone, silent] = [await start(answer), await start(answer), await start(() => {})];
  const readFrames = vi.fn(async () => []); // starts a worker, which costs a resting phone's battery
  const connect = await newConnect({ readFrames });
  const all = [alive, curt, cut, gone, silent];
  await Promise.all(all.map(({ url }) => connect.connect(url, RelayKind.dm)));
  const callers = all.map((relay) => [...relay.callers][0]);
  for (const caller of cut.callers) caller.terminate();
  await gone.close();
  await eventually(() => expect(connect.relays([RelayKind.dm])).toHaveLength(3));

  let isOver = false;
  const check = connect.checkAndReconnectIfNeeded().then(() => {
    isOver = true;
  });
  expect(await connect.waitForRelayConnection({ relay: cut.url })).toBe(true);
  expect(isOver).toBe(false);
  await check;
  const isNew = () => all.map((relay, i) => !relay.callers.has(callers[i] as WebSocket));
  await eventually(() => expect(isNew()).toEqual([false, false, true, true, true]));
  expect(readFrames).not.toHaveBeenCalled();
});

test('what is sent over a dead connection goes over a new one, also where the relay asks who sends it', async () => {
  const peers = await startPeers({ authentication: 'always' });
  onTestFinished(peers.close);
  const relay = await MoodyRelay.start(peers.relayUrl);
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.dm);
  relay.loseConnections();
  const event = await Event.from({ kind: 9 }, await newSigner());
  expect(await connect.sendEvent(event, { toRelays: [relay.url] })).toMatchObject({ status: true });
});

test('a relay that talks without end when it is called anew fills no memory', async () => {
  const words = JSON.stringify(['AUTH', 'x'.repeat(MEGABYTE)]);
  const relay = await ScriptedRelay.start((_, type) => {
    const [, next] = relay.callers;
    if (type !== 'PING' || !next) return;
    for (let i = 0; i < 300; i++) next.send(words);
    next.send('["PONG"]');
  });
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.dm);
  const before = process.memoryUsage().heapUsed;
  await connect.checkAndReconnectIfNeeded();
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(200 * MEGABYTE);
});

test('a slow relay keeps its connection, and has more time when it is asked again', async () => {
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type === 'REQ') setTimeout(() => say('EOSE', id), 2500);
  });
  const { connections } = newDevice();
  const openSocket = vi.fn(async (url: string) => connections.openSocket(url));
  const connect = await newConnect({ openSocket });
  await connect.connect(relay.url, RelayKind.dm);
  const [first] = relay.callers;
  for (let i = 0; i < 2; i++) await connect.checkAndReconnectIfNeeded();
  expect(openSocket).toHaveBeenCalledTimes(2);
  await eventually(() => expect([...relay.callers]).toEqual([first]));
});

test('a large event on a slow network is not taken for a dead connection', async () => {
  const relay = await ScriptedRelay.start((say, type, event) => {
    if (type === 'EVENT') setTimeout(() => say('OK', event.id, true, ''), 5000);
    else if (relay.callers.size > 1) say('PONG');
  });
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.dm);
  const event = await Event.from({ kind: 9, content: 'x'.repeat(50_000) }, await newSigner());
  expect(await connect.sendEvent(event, { toRelays: [relay.url] })).toMatchObject({ status: true });
  expect(relay.heardOf('EVENT')).toHaveLength(1);
});

test.for([
  ['visible', 25_000],
  ['hidden', 60_000],
] as const)(
  'while the app is %s, a quiet relay is left alone for %i ms',
  async ([state, pause]) => {
    vi.stubGlobal('document', { visibilityState: state });
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
    onTestFinished(() => {
      vi.useRealTimers();
      vi.unstubAllGlobals();
    });
    const relay = await ScriptedRelay.start(answer);
    const socket = newDevice().connections.openSocket(relay.url);
    const sending = vi.spyOn(socket, 'send');
    const connect = await newConnect({ openSocket: async () => socket });
    await connect.connect(relay.url, RelayKind.dm);
    vi.advanceTimersByTime(pause - 5000);
    expect(sending).not.toHaveBeenCalled();
    vi.advanceTimersByTime(10_000);
    expect(sending).toHaveBeenCalled();
  },
);

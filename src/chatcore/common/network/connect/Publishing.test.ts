import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPeers } from '../../../../../dev/startPeers.ts';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { type Script, ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import { RelayKind } from '../RelayKind.ts';

const newEvent = async (kind = 9) => Event.from({ kind }, await newSigner());

const accept: Script = (say, type, event) => {
  if (type === 'EVENT') say('OK', event.id, true, '');
};
const refuse: Script = (say, type, event) => {
  if (type === 'EVENT') say('OK', event.id, false, 'blocked: not here');
};
const beSilent: Script = () => {};

const isUnanswered = true;

test.for<[name: string, scripts: Script[], result: Omit<OKEvent, 'eventId'>]>([
  ['accepted by one of them', [refuse, accept], { status: true, message: '' }],
  [
    'refused by all',
    [refuse, refuse],
    { status: false, message: 'blocked: not here', isRefusal: true },
  ],
  [
    'refused and unanswered',
    [refuse, beSilent],
    { status: false, message: 'Time Out', isUnanswered },
  ],
  ['with nobody there', [], { status: false, message: 'not connect to relay', isUnanswered }],
])('an event that is %s', async ([, scripts, answer]) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const relays = await Promise.all(scripts.map((script) => ScriptedRelay.start(script)));
  const elsewhere = await ScriptedRelay.start(accept);
  const connect = await newConnect();
  const refusals: unknown[] = [];
  connect.relayOkErrorHandler = ({ message }, relay) => refusals.push([message, relay]);
  await connect.connect(elsewhere.url, RelayKind.dm);
  for (const { url } of relays) await connect.connect(url, RelayKind.circleRelay);

  const event = await newEvent();
  const result = connect.sendEvent(event);
  const refusing = relays.filter((_, i) => scripts[i] === refuse);
  const expected = refusing.map(({ url }) => ['blocked: not here', url]);
  await eventually(() => expect(refusals).toEqual(expected));
  vi.advanceTimersByTime(15_000);
  expect(await result).toEqual({ eventId: event.id, ...answer });
  expect(elsewhere.heardOf('EVENT')).toEqual([]);
});

test('an event that is sent twice at once is answered twice', async () => {
  const relay = await ScriptedRelay.start(accept);
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  const event = await newEvent();
  const results = await Promise.all([connect.sendEvent(event), connect.sendEvent(event)]);
  expect(results.map(({ status }) => status)).toEqual([true, true]);
});

test('whoever waits when all is closed, or comes later, gets a failure', async () => {
  const relay = await ScriptedRelay.start();
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  const waiting = connect.sendEvent(await newEvent());
  connect.closeAllConnects();
  const late = connect.sendEvent(await newEvent(), { toRelays: [relay.url] });
  for (const { message } of [await waiting, await late])
    expect(message).toBe('not connect to relay');
  expect(await connect.connect(relay.url, RelayKind.dm)).toBe(false);
});

test('a relay that is restarted in between has every event once it is back', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'relay-'));
  const peers = await startPeers({ directory });
  const port = Number(new URL(peers.relayUrl).port);
  const connect = await newConnect();
  await connect.connect(peers.relayUrl, RelayKind.circleRelay);
  const events = await Promise.all(Array.from({ length: 50 }, () => newEvent()));
  const results = Promise.all(events.map((event) => connect.sendEvent(event)));
  peers.relay.drop();
  await peers.close();

  const { relay, close } = await startPeers({ directory, port });
  onTestFinished(close);
  expect((await results).every(({ status }) => status)).toBe(true);
  expect(relay.events()).toHaveLength(50);
});

test('what a relay does not keep, or what is for now, is not sent again with the next connection', async () => {
  const relay = await ScriptedRelay.start();
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.nwc);
  const toRelays = [relay.url];
  const [payment, message, forNow] = [await newEvent(23194), await newEvent(), await newEvent()];
  for (const event of [payment, message]) connect.sendEvent(event, { toRelays });
  const result = connect.sendEvent(forNow, { toRelays, isForNow: true });
  connect.resetConnection();
  expect(await result).toMatchObject({ status: false, isUnanswered });
  await eventually(() => expect(relay.heardOf('EVENT')).toHaveLength(4));
  expect(relay.heardOf('EVENT')).toMatchObject(
    [payment, message, forNow, message].map(({ id }) => ({ id })),
  );
});

import type { AddressInfo } from 'node:net';
import { createServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { newDevice } from '../../../../tests/clients/newDevice.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { newConnect } from '../../../../tests/support/newConnect.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { withResolvers } from '../../../platform/threads/withResolvers.ts';
import { ConnectStatus } from './ConnectStatus.ts';
import { RelayKind } from './RelayKind.ts';

const NOBODY = 'ws://127.0.0.1:9';

test('connecting is a success when one relay opens, and a failure when none does', async () => {
  const { url } = await ScriptedRelay.start();
  const connect = await newConnect();
  expect(await connect.connectRelays([], RelayKind.dm)).toBe(true);
  expect(await connect.connectRelays([NOBODY, url], RelayKind.dm)).toBe(true);
  expect(await connect.connectRelays([NOBODY, 'no address'], RelayKind.dm)).toBe(false);
  expect(connect.webSockets.get(NOBODY)?.status).toBe(ConnectStatus.closed);
  expect(connect.relays([RelayKind.dm])).toEqual([url]);
});

test('a relay for a single errand is given up, also when nothing answers at all', async () => {
  const silent = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => silent.once('listening', resolve));
  onTestFinished(() => void silent.close());
  const url = `ws://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  const connect = await newConnect();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());

  const isConnected = connect.connectRelays([url, NOBODY], RelayKind.temp);
  await eventually(() => expect(connect.webSockets.get(NOBODY)?.status).toBe(ConnectStatus.closed));
  vi.advanceTimersByTime(10_000);
  expect(await isConnected).toBe(false);
  expect(connect.webSockets.size).toBe(0);
});

test('a relay that comes back has all its roles, and whoever listens hears of each change', async () => {
  const relay = await ScriptedRelay.start();
  const connect = await newConnect();
  const statuses: unknown[] = [];
  connect.addConnectStatusListener((_, status, kinds) => statuses.push([status, ...kinds]));
  await connect.connect(relay.url, RelayKind.dm);
  await connect.connect(relay.url, RelayKind.inbox);
  expect(relay.callers.size).toBe(1);

  for (const caller of relay.callers) caller.terminate();
  await eventually(() => expect(connect.relays([RelayKind.dm])).toEqual([]));
  expect(await connect.connectRelays([relay.url], RelayKind.dm)).toBe(false);
  expect(await connect.waitForRelayConnection({ relay: relay.url })).toBe(true);
  expect(statuses).toEqual([
    [ConnectStatus.connecting, 'dm'],
    [ConnectStatus.open, 'dm'],
    [ConnectStatus.open, 'dm', 'inbox'],
    [ConnectStatus.connecting, 'dm', 'inbox'],
    [ConnectStatus.open, 'dm', 'inbox'],
  ]);

  connect.closeConnects([relay.url], RelayKind.dm);
  expect(connect.relays([RelayKind.inbox])).toEqual([relay.url]);
  connect.closeConnects([relay.url], RelayKind.inbox);
  await eventually(() => expect(relay.callers.size).toBe(0));
});

test('a socket that opens after its relay was closed is closed at once', async () => {
  const relay = await ScriptedRelay.start();
  const { connections } = newDevice();
  const { promise: isTorReady, resolve: startTor } = withResolvers();
  const connect = await newConnect({
    openSocket: async (url) => {
      await isTorReady;
      return connections.openSocket(url);
    },
  });
  const outcomes = [
    connect.connect(relay.url, RelayKind.dm),
    connect.waitForRelayConnection({ relay: relay.url }),
  ];
  connect.closeConnect(relay.url);
  expect(await Promise.all(outcomes)).toEqual([false, false]);
  startTor();
  expect(await connect.connect(relay.url, RelayKind.dm)).toBe(true);
  await eventually(() => expect(relay.callers.size).toBe(1));
});

test('a frame that is far too long is copied to no other thread', async () => {
  const relay = await ScriptedRelay.start();
  const readFrames = vi.fn(async () => []);
  const connect = await newConnect({ readFrames });
  await connect.connect(relay.url, RelayKind.dm);
  relay.say('NOTICE', 'a'.repeat(5_000_000));
  relay.say('NOTICE', 'Hello');
  await eventually(() =>
    expect(readFrames).toHaveBeenCalledExactlyOnceWith(['["NOTICE","Hello"]']),
  );
});

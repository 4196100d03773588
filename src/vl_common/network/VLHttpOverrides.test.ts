import { expect, test, vi } from 'vitest';
import { TorPhone } from '../../../tests/support/TorPhone.ts';
import type { Connections } from '../../platform/Connections.ts';
import { withResolvers } from '../../platform/threads/withResolvers.ts';
import { TorNetworkHelper } from './TorNetworkHelper.ts';
import { VLHttpOverrides } from './VLHttpOverrides.ts';

const ONION = 'ws://abc.ONION:80/';

/** Connections that only note where they lead. */
function noting(): Connections & { to: string[] } {
  const to: string[] = [];
  return {
    to,
    openSocket: (url) => ({ url: to.push(url) }) as unknown as WebSocket,
    httpFetch: async (url) => new Response(String(to.push(url))),
    httpUpload: async (url) => new Response(String(to.push(url))),
  };
}

function openGate(useTorNetwork?: () => boolean) {
  vi.spyOn(console, 'info').mockReturnValue();
  const phone = new TorPhone();
  const throughTor = Object.assign(phone.connections, noting());
  const direct = noting();
  const tor = new TorNetworkHelper(phone, useTorNetwork);
  const aliases = new Map([
    ['wss://known.example', 'wss://10.0.0.1'],
    ['wss://empty.example', ''],
  ]);
  return {
    phone,
    throughTor,
    direct,
    tor,
    gate: new VLHttpOverrides(direct, tor, aliases, useTorNetwork),
  };
}

test('only onion addresses go through Tor, unless the user wants it for all', async () => {
  let isWanted = false;
  const { gate, throughTor, direct, tor } = openGate(() => isWanted);
  await tor.initialize();
  await gate.openSocket('ws://a.example');
  await gate.openSocket(ONION);
  isWanted = true;
  await gate.httpFetch('http://a.example');
  expect(direct.to).toEqual(['ws://a.example']);
  expect(throughTor.to).toEqual([ONION, 'http://a.example']);
});

test('what needs Tor waits while it starts, and never goes another way', async () => {
  const { gate, throughTor, direct, phone } = openGate(() => true);
  const { promise, resolve: finish } = withResolvers();
  phone.starting = promise;
  phone.failures.push('No network');
  const early = [gate.openSocket('ws://a.example'), gate.httpFetch('http://b.example')];
  finish();
  const results = await Promise.allSettled(early);
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected']);

  await gate.httpFetch('http://c.example');
  expect(throughTor.to).toEqual(['http://c.example']);
  expect(direct.to).toEqual([]);
});

test('who wants Tor again while it stops has it', async () => {
  let isWanted = true;
  const { gate, phone, tor } = openGate(() => isWanted);
  await tor.initialize();
  isWanted = false;
  const requests: Promise<Response>[] = [];
  vi.spyOn(phone, 'callEngine').mockImplementationOnce(async () => {
    await Promise.resolve();
    isWanted = true;
    requests.push(gate.httpFetch('http://a.example'));
    return new Uint8Array();
  });
  await tor.stop();
  await Promise.all(requests);
  expect([requests.length, tor.isTorEnabled]).toEqual([1, true]);
});

test('a browser says that it has no Tor', async () => {
  const tor = new TorNetworkHelper(undefined);
  await expect(tor.initialize()).rejects.toThrow('Tor cannot run in a browser');
  const gate = new VLHttpOverrides(noting(), tor, new Map());
  await expect(gate.openSocket(ONION)).rejects.toThrow('needs Tor');
});

test('a relay with another address is called there, and only under its exact name', async () => {
  const { gate, direct } = openGate();
  const names = ['known.example', 'known.example/', 'KNOWN.example', 'empty.example'];
  for (const name of names) await gate.openSocket(`wss://${name}`);
  const [, ...unchanged] = names.map((name) => `wss://${name}`);
  expect(direct.to).toEqual(['wss://10.0.0.1', ...unchanged]);
});

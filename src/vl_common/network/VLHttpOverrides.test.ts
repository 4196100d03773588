import { expect, test, vi } from 'vitest';
import { TorPhone } from '../../../tests/support/TorPhone.ts';
import type { Connections } from '../../platform/Connections.ts';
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
  const tor = new TorNetworkHelper(phone);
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
  const { gate, throughTor, direct, tor, phone } = openGate(() => true);
  await expect(gate.openSocket('ws://a.example')).rejects.toThrow('needs Tor');

  let finish = () => {};
  phone.starting = new Promise<void>((resolve) => {
    finish = resolve;
  });
  phone.failures.push('No network');
  const starts = [tor.initialize(), tor.initialize()];
  const early = gate.openSocket('ws://b.example');
  finish();
  const results = await Promise.allSettled([...starts, early]);
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected']);

  const start = tor.initialize();
  await gate.httpFetch('http://c.example');
  await start;
  expect(throughTor.to).toEqual(['http://c.example']);
  await tor.stop();
  await expect(gate.httpFetch('http://d.example')).rejects.toThrow('needs Tor');
  expect(direct.to).toEqual([]);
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

import { beforeEach, expect, test, vi } from 'vitest';
import { PORT, TorPhone } from '../../tests/support/TorPhone.ts';
import { Tor } from './Tor.ts';

const DAMAGED = 'Error setting up the guard manager: corrupt state';

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** A length of 32 bits, then the text. */
const text = (value: string) => [value.length, 0, 0, 0, ...Buffer.from(value)];

test('the engine is asked to listen at a free port, and to stop', async () => {
  const phone = new TorPhone();
  const tor = new Tor(phone);
  await tor.start();
  expect(tor.proxyPort.value).toBe(PORT);
  const [start] = phone.log as Uint8Array[];
  expect([...(start ?? [])]).toEqual([
    4,
    expect.any(Number),
    expect.any(Number),
    ...text('/tor_state'),
    ...text('/tor_cache'),
    1,
  ]);
  await tor.stop();
  expect(phone.log[1]).toEqual(Uint8Array.of(5));
  expect(tor.proxyPort.value).toBe(-1);
});

test('damaged files of the engine are removed, once', async () => {
  const phone = new TorPhone();
  const tor = new Tor(phone);
  phone.failures.push(DAMAGED, DAMAGED);
  await expect(tor.start()).rejects.toThrow(DAMAGED);
  expect(tor.proxyPort.value).toBe(-1);
  phone.failures.push(DAMAGED);
  await tor.start();
  expect(phone.log.filter((entry) => typeof entry === 'string')).toEqual([
    'remove tor_state',
    'remove tor_cache',
    'remove tor_state',
    'remove tor_cache',
  ]);
  expect(tor.proxyPort.value).toBe(PORT);
});

test('the engine leaves through the proxy of the phone, before it does anything else', async () => {
  const phone = new TorPhone();
  const socks5 = { host: 'a', port: 1080 };
  const http = { host: 'b', port: 8080 };
  phone.systemProxy = { socks5, https: http };
  await new Tor(phone).start();
  const changes = [
    { socks5, http },
    { socks5: { host: 'a', port: 0 }, http },
    new Error('The phone is busy'),
    { http: { host: 'b', port: 0 } },
    undefined,
  ];
  for (const change of changes) {
    phone.systemProxy = change;
    await vi.advanceTimersByTimeAsync(5000);
  }
  const viaSocks = [3, 1, ...text('a'), 56, 4, 0, 0, 0, 0, 0, 0];
  const viaHttp = [3, 1, ...text('b'), 144, 31, 1, 0, 0, 0, 0, 0];
  const [first, , ...later] = (phone.log as Uint8Array[]).map((entry) => [...entry]);
  expect([first, ...later]).toEqual([viaSocks, viaHttp, [3, 0]]);
});

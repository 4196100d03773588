import { afterEach, expect, test, vi } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { CircleApi } from './CircleApi.ts';

const operator = { circleApiBaseUrl: 'https://circles.example' };

afterEach(() => {
  vi.useRealTimers();
});

async function apiThat(httpFetch: (url: string, request?: RequestInit) => Promise<Response>) {
  return new CircleApi(await newSigner(), { httpFetch, operator: operator as never });
}

test.each([
  [
    200,
    '{"status":"error","error":"Closed"}',
    'Failed to parse response: Failed to get tenant info: Closed',
  ],
  [
    200,
    '{"status":"success","data":{"tenant_id":"a"}}',
    'Failed to parse response: This is no text',
  ],
  [200, '<html>', 'Failed to parse response: This is no JSON'],
  [404, '{"code":"TENANT_NOT_FOUND","error":"Gone"}', 'TENANT_NOT_FOUND'],
  [401, '{"error":"Invalid signature"}', 'Invalid signature'],
  [502, '<html>', 'Request failed with status 502'],
])('the service answers %i %s', async (status, body, message) => {
  const api = await apiThat(async () => new Response(body, { status }));
  await expect(api.getTenantInfo('wss://circles.example/a', 'a')).rejects.toThrow(message);
});

test.each([
  ['is full', 403, { code: 'MEMBER_LIMIT_REACHED' }, 'FullCircleError'],
  ['minds the time of their device', 401, { error: 'Invalid signature' }, 'WrongClockError'],
])('whoever comes to a circle that %s hears of it', async (_, status, body, name) => {
  const api = await apiThat(async () => Response.json(body, { status }));
  await expect(api.joinWithInvitationCode('code')).rejects.toMatchObject({ name });
});

test('an answer without end is not read', async () => {
  let length = 0;
  const letters = new Uint8Array(2 ** 16).fill(32);
  const body = new ReadableStream({
    pull(controller) {
      length += letters.length;
      controller.enqueue(letters);
    },
  });
  const api = await apiThat(async () => new Response(body));
  await expect(api.getRelayAddresses()).rejects.toThrow('does not end');
  expect(length).toBeLessThan(2 ** 21);
});

test('a service that never answers is given up after half a minute', async () => {
  vi.useFakeTimers();
  let signal: AbortSignal | null | undefined;
  const api = await apiThat((_, request) => {
    signal = request?.signal;
    return new Promise(() => {});
  });
  const failure = expect(api.getRelayAddresses()).rejects.toThrow('does not answer');
  await vi.advanceTimersByTimeAsync(30_000);
  await failure;
  expect(signal?.aborted).toBe(true);
});

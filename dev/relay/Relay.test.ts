import { appendFileSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Filter } from 'nostr-tools/filter';
import { type Event, generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { afterEach, expect, test } from 'vitest';
import { type Peers, type PeersOptions, startPeers } from '../startPeers.ts';
import { secondsNow } from './events.ts';
import { sign, TestClient } from './TestClient.ts';

const running: Peers[] = [];

async function start(options: Partial<PeersOptions> = {}): Promise<Peers> {
  const peers = await startPeers(options);
  running.push(peers);
  return peers;
}

afterEach(async () => {
  for (const peers of running.splice(0)) await peers.close();
});

test('events are kept and passed on, ephemeral ones only passed on, forged ones refused', async () => {
  const { relay, relayUrl } = await start();
  const [ann, bob] = [await TestClient.connect(relayUrl), await TestClient.connect(relayUrl)];
  const key = generateSecretKey();
  bob.send('REQ', 'all', { kinds: [445, 10443, 20285] });
  await bob.next('EOSE');
  for (const event of [sign(key, 445, [['h', 'g']]), sign(key, 20285), sign(key, 10443)]) {
    expect(await ann.publish(event)).toEqual({ isAccepted: true, message: '' });
    expect((await bob.next('EVENT'))[1].id).toBe(event.id);
  }
  expect(await ann.publish({ ...sign(key, 1), content: 'forged' })).toMatchObject({
    isAccepted: false,
  });
  expect(
    relay
      .events()
      .map(({ kind }) => kind)
      .sort(),
  ).toEqual([10443, 445]);
});

test('a clumsy client hears what is wrong, and disturbs nobody', async () => {
  const { relayUrl } = await start();
  const clumsy = await TestClient.connect(`${relayUrl}//`);
  const ann = await TestClient.connect(relayUrl);
  clumsy.send('REQ', 'all', { ids: 5 });
  ann.send('REQ', 'all', {});
  await ann.next('EOSE');
  const event = sign(generateSecretKey(), 1);
  expect((await ann.publish(event)).isAccepted).toBe(true);
  expect((await ann.next('EVENT'))[1].id).toBe(event.id);
  expect((await clumsy.next('CLOSED'))[1]).toMatch(/^invalid: /);
});

test('a relay for known users refuses, then serves after authentication', async () => {
  const { relayUrl } = await start({ authentication: 'always' });
  const client = await TestClient.connect(relayUrl);
  const [challenge] = await client.next('AUTH');
  client.send('REQ', 'all', { kinds: [1] });
  expect((await client.next('CLOSED'))[1]).toMatch(/^auth-required: /);
  const tags = [
    ['relay', relayUrl],
    ['challenge', challenge],
  ];
  client.send('AUTH', sign(generateSecretKey(), 22242, tags));
  expect((await client.next('OK'))[1]).toBe(true);
  client.send('REQ', 'all', { kinds: [1] });
  expect(await client.next('EOSE')).toEqual(['all']);
  const giftWrap = sign(generateSecretKey(), 1059);
  expect((await client.publish(giftWrap)).isAccepted).toBe(true);
});

test('gift wraps are for their receivers only', async () => {
  const { relayUrl } = await start();
  const [ann, bob] = [generateSecretKey(), generateSecretKey()];
  const client = await TestClient.connect(relayUrl);
  const [challenge] = await client.next('AUTH');
  const wraps = [ann, bob].map((key) =>
    sign(generateSecretKey(), 1059, [['p', getPublicKey(key)]]),
  );
  for (const wrap of wraps) expect((await client.publish(wrap)).isAccepted).toBe(true);
  const filterFor = (key: Uint8Array) => ({ kinds: [1059], '#p': [getPublicKey(key)] });
  const refusal = ['wraps', expect.stringMatching(/^ERROR: auth-required: /)];
  client.send('REQ', 'wraps', filterFor(ann));
  expect(await client.next('CLOSED')).toEqual(refusal);
  const tags = [
    ['relay', relayUrl],
    ['challenge', challenge],
  ];
  client.send('AUTH', sign(ann, 22242, tags));
  expect((await client.next('OK'))[1]).toBe(true);
  client.send('REQ', 'wraps', filterFor(bob));
  expect(await client.next('CLOSED')).toEqual(refusal);
  for (const filter of [filterFor(ann), {}])
    expect((await client.find(filter)).map(({ id }) => id)).toEqual([wraps[0]?.id]);
});

test('a relay refuses what others refuse, and says so in its information', async () => {
  const { relay, relayUrl } = await start({ mostFrames: 20 });
  const client = await TestClient.connect(relayUrl);
  const key = generateSecretKey();
  const refused: [event: Event, reason: string][] = [
    [sign(key, 1, [], '', secondsNow() + 910), 'invalid: created_at too late'],
    [sign(key, 20285, [], '', secondsNow() - 70), 'invalid: ephemeral event expired'],
    [sign(key, 1, [], 'x'.repeat(65_536)), 'invalid: event too large'],
  ];
  for (const [event, message] of refused)
    expect(await client.publish(event)).toEqual({ isAccepted: false, message });
  const { max_subscriptions = 0 } = relay.information().limitation;
  for (let i = 0; i <= max_subscriptions; i++) client.send('REQ', `${i}`, { kinds: [1] });
  expect(await client.next('NOTICE')).toEqual(['ERROR: too many concurrent REQs']);
  for (let i = 0; i < 10; i++) client.send('CLOSE', `${i}`);
  expect(await client.next('NOTICE')).toEqual(['rate limited']);
});

test('a relay group is changed by its admins only, and is still there after a restart', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'relay-'));
  const first = await start({ directory });
  const [owner, guest] = [generateSecretKey(), generateSecretKey()];
  const client = await TestClient.connect(first.relayUrl);
  const group = ['h', 'g1'];
  const change = async (key: Uint8Array, kind: number, ...tags: string[][]) =>
    (await client.publish(sign(key, kind, [group, ...tags]))).isAccepted;

  expect(await change(owner, 9007)).toBe(true);
  expect(await change(guest, 9021)).toBe(true);
  expect(await change(guest, 9002, ['name', 'Mine'])).toBe(false);
  expect(await change(owner, 9000, ['p', getPublicKey(guest), 'bishop'])).toBe(true);
  expect(await change(guest, 9002, ['name', 'Mine'])).toBe(true);
  expect(await change(owner, 9000, ['p', getPublicKey(guest)])).toBe(true);
  expect(await change(guest, 9002, ['name', 'Mine again'])).toBe(false);
  expect(await change(owner, 9002, ['name', 'Ours'], ['closed'])).toBe(true);

  await first.close();
  appendFileSync(join(directory, 'relay.jsonl'), '["",{"id":"cut of'); // the machine lost its power
  const { relay } = await start({ directory });
  const tagsOf = (kind: number) => relay.events().find((event) => event.kind === kind)?.tags;
  expect(tagsOf(39000)).toEqual([['d', 'g1'], ['public'], ['name', 'Ours'], ['closed']]);
  expect(tagsOf(39001)).toEqual([
    ['d', 'g1'],
    ['p', getPublicKey(owner), 'king'],
  ]);
  expect(tagsOf(39002)).toEqual([
    ['d', 'g1'],
    ['p', getPublicKey(owner)],
    ['p', getPublicKey(guest)],
  ]);
});

test('a stranger neither describes a group nor takes the one that is named by a key', async () => {
  const { relayUrl } = await start();
  const client = await TestClient.connect(relayUrl);
  const [owner, stranger] = [generateSecretKey(), generateSecretKey()];
  const id = getPublicKey(owner);
  const answers = [
    await client.publish(sign(stranger, 9007, [['h', id]])),
    await client.publish(sign(owner, 9007, [['h', id]])),
    await client.publish(sign(stranger, 39000, [['d', id]])),
    await client.publish(sign(owner, 39000, [['d', id]])),
  ];
  expect(answers.map(({ isAccepted }) => isAccepted)).toEqual([false, true, false, false]);
  const [description, ...others] = await client.find({ kinds: [39000], '#d': [id] });
  expect(others).toEqual([]);
  expect(description?.pubkey).not.toBe(id);
});

test('deleted and expired events are gone', async () => {
  const { relay, relayUrl } = await start();
  const client = await TestClient.connect(relayUrl);
  const key = generateSecretKey();
  const message = sign(key, 9);
  await client.publish(message);
  await client.publish(sign(generateSecretKey(), 5, [['e', message.id]])); // by somebody else
  expect(relay.events()).toContainEqual(message);
  await client.publish(sign(key, 5, [['e', message.id]]));
  expect((await client.publish(message)).message).toBe('blocked: this event was deleted');
  const expired = sign(key, 9, [['expiration', String(secondsNow() - 1)]]);
  expect((await client.publish(expired)).isAccepted).toBe(false);
  expect(relay.events().filter(({ kind }) => kind === 9)).toEqual([]);
});

test('the newest events come first, and no more than the relay allows', async () => {
  const { relayUrl } = await start({ mostEvents: 2 });
  const client = await TestClient.connect(relayUrl);
  const key = generateSecretKey();
  const now = secondsNow();
  for (const age of [3, 1, 4, 2]) await client.publish(sign(key, 9, [], '', now - age));
  const ages = async (filter: Filter) =>
    (await client.find(filter)).map((event) => now - event.created_at);
  expect(await ages({ limit: 10 })).toEqual([1, 2]);
  expect(await ages({ until: now - 2 })).toEqual([2, 3]);
});

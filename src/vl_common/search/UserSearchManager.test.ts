import { afterEach, beforeEach, expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import { SearchManager } from './SearchManager.ts';
import { UserSearchManager } from './UserSearchManager.ts';

test('people are found by any of their names, and strangers by their npub', async ({
  ann,
  bob,
}) => {
  const { account } = ann.core;
  const friends = ['Zoë', 'Émile', 'zora'].map((name) => ({
    pubKey: generate64RandomHexChars(),
    name,
  }));
  for (const { pubKey, name } of friends) await account.saveUserToDB(pubKey, { name });
  const search = new UserSearchManager(account, ann.client.needs);
  await search.initialize(undefined, [friends[2]?.pubKey ?? '']);
  const find = async (text: string) => {
    await search.searchImmediate(text);
    return search.resultNotifier.value.results.map((user) => user.value.pubKey);
  };
  expect(await find(' ZO ')).toEqual([friends[0]?.pubKey]);
  expect(await find('emile')).toEqual([friends[1]?.pubKey]);
  expect(await find(Nip19.encodePubkey(friends[1]?.pubKey ?? '').slice(0, 20))).toEqual([
    friends[1]?.pubKey,
  ]);
  const stranger = bob.signer.publicKey;
  expect(await find(Nip19.encodePubkey(stranger))).toEqual([stranger]);
  expect(search.allUsers.map((user) => user.value.pubKey)).toContain(stranger);
  expect(await find('   ')).toEqual([]);
  await search.initialize(undefined, [stranger]);
  expect(await find(Nip19.encodePubkey(stranger))).toEqual([]);
});

function searchIn(
  here: (query: string) => string[],
  elsewhere: (query: string) => Promise<string[]>,
): SearchManager<string> {
  return new (class extends SearchManager<string> {
    protected searchLocally = here;
    protected searchRemotely = elsewhere;
  })();
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('only the last search has a say, and none after the end', async () => {
  const answers = new Map<string, (found: string[]) => void>();
  const asked = vi.fn((query: string) => [`${query} here`]);
  const search = searchIn(asked, (query) => new Promise((resolve) => answers.set(query, resolve)));
  const answer = async (query: string) => {
    answers.get(query)?.([`${query} here`, `${query} elsewhere`]);
    await vi.advanceTimersByTimeAsync(0);
    return search.resultNotifier.value.results;
  };
  for (const text of ['a', 'an', 'ann']) search.search(text);
  expect(search.resultNotifier.value.state).toBe('typing');
  await vi.advanceTimersByTimeAsync(300);
  expect(asked.mock.calls).toEqual([['ann']]);
  void search.searchImmediate('bob');
  expect(await answer('ann')).toEqual(['bob here']);
  expect(await answer('bob')).toEqual(['bob here', 'bob elsewhere']);
  void search.searchImmediate('cid');
  search.dispose();
  expect(await answer('cid')).toEqual([]);
});

test('a long list is cut, and nobody is asked for more', async () => {
  const searchRemotely = vi.fn();
  const people = Array.from({ length: 60 }, (_, i) => `${i}`);
  const search = searchIn(() => people, searchRemotely);
  await search.searchImmediate('a');
  const { results, hasMore, state } = search.resultNotifier.value;
  expect([results.length, hasMore, state]).toEqual([50, true, 'completed']);
  expect(searchRemotely).not.toHaveBeenCalled();
});

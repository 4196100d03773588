import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { leave, say, startGroup } from '../../tests/clients/groups.ts';
import type { Person } from '../../tests/clients/Person.ts';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Localized } from '../vl_localizable/Localized.ts';
import { keepSessions } from './keepSessions.ts';

async function keepList({ client }: Person) {
  const texts = { 'vl_chat/assets/locale/i18n_en.json': { you: 'You' } };
  const assets = { paths: Object.keys(texts), load: async () => Object.values(texts)[0] };
  const localized = new Localized(new VLCacheManager(memoryPreferences()), assets, 'en');
  await localized.registerLocale('vl_chat');
  client.hub.sessionMessageTextBuilder = ({ decryptContent }) => decryptContent;
  keepSessions({ client, localized });
}

/** What stands in the list: the text of each chat, and how many messages are unread. */
const shown = ({ client }: Person) =>
  client.hub.sessions?.sessions.value?.map(({ content, unreadCount }) => [content, unreadCount]);

test('a chat has one row, which counts what nobody has read', async ({ ann, bob }) => {
  await keepList(bob);
  const chat = await startGroup(ann, [bob]);
  await say(ann, chat, 'hello');
  await say(ann, chat, 'are you there?');
  await vi.waitFor(() => expect(shown(bob)).toEqual([['are you there?', 2]]), 10_000);

  const { sessions } = bob.client.hub;
  await sessions?.clearUnreadCount(chat.privateGroupId);
  await say(ann, chat, 'never mind');
  await vi.waitFor(() => expect(shown(bob)).toEqual([['never mind', 1]]));
  await leave(bob, chat);
  await vi.waitFor(() => expect(shown(bob)).toEqual([]));
});

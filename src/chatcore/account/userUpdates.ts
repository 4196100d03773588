import { Nip17 } from '../../nostr/codecs/chats/Nip17.ts';
import { Nip2 } from '../../nostr/codecs/lists/Nip2.ts';
import { Nip51 } from '../../nostr/codecs/lists/Nip51.ts';
import { Nip58 } from '../../nostr/codecs/lists/Nip58.ts';
import { Nip65 } from '../../nostr/codecs/lists/Nip65.ts';
import type { Event } from '../../nostr/Event.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { GroupDBISAR } from '../chat/privateGroups/GroupDBISAR.ts';
import type { DBISAR } from '../common/database/DBISAR.ts';
import { profileContent } from './profileContent.ts';
import type { UserDBISAR } from './UserDBISAR.ts';

type Changes = Partial<UserDBISAR>;
export type TimeField = Extract<keyof UserDBISAR, `last${string}Time`>;

/** What an event changes in the record of its author. */
interface UserUpdate {
  /** Only an event newer than this counts. */
  newerThan?: TimeField;
  /** The field that gets the event's time. */
  dated?: TimeField;
  /** Fails when the event cannot be read. Returns nothing when it is about something else. */
  read(event: Event, signer: Signer, database: DBISAR): Read | Promise<Read>;
}

/** Reading a list may take a while. Changes that depend on the record are a function, which gets the newest one. */
type Read = Changes | ((user: UserDBISAR) => Changes) | undefined;

/** By the kind of the event. */
export const userUpdates: Partial<Record<number, UserUpdate>> = {
  0: replacing('lastUpdatedTime', (event, signer) =>
    event.pubkey === signer.publicKey
      ? profileContent.readOwn(event, event.pubkey)
      : profileContent.readOther(event.content, event.pubkey),
  ),
  3: replacing('lastFollowingListUpdatedTime', (event) => ({
    followingList: Nip2.decode(event).map(({ pubkey }) => pubkey),
  })),
  10000: replacing('lastBlockListUpdatedTime', async (event, signer) => {
    const { people, words, hashTags, bookmarks } = await Nip51.getLists(event, signer);
    return ({ blockedList }) => ({
      blockedList: union(
        blockedList,
        people.map(({ pubkey }) => pubkey),
      ),
      blockedWords: words,
      blockedHashTags: hashTags,
      blockedThreads: bookmarks,
    });
  }),
  10002: { dated: 'lastRelayListUpdatedTime', read: readRelays },
  10005: replacing('lastChannelsListUpdatedTime', async (event, signer) => ({
    channelsList: (await Nip51.getLists(event, signer)).bookmarks,
  })),
  10009: replacing('lastRelayGroupsListUpdatedTime', async (event, signer) => {
    const { groups } = await Nip51.getLists(event, signer);
    return { relayGroupsList: groups.map(({ relay, groupId }) => `${relay}'${groupId}`) };
  }),
  10050: replacing('lastDMRelayListUpdatedTime', (event) => ({
    dmRelayList: Nip17.decodeDMRelays(event),
  })),
  30000: replacing('lastFriendsListUpdatedTime', async (event, signer) => {
    const { identifier, people } = await Nip51.getLists(event, signer);
    if (identifier !== 'Chat-Friends') return undefined;
    return { friendsList: await Nip51.peoplesToContent({ people }, signer) };
  }),
  30001: replacing('lastChannelsListUpdatedTime', async (event, signer) => {
    const { identifier, bookmarks } = await Nip51.getLists(event, signer);
    return identifier === 'Chat-Channels' ? { channelsList: bookmarks } : undefined;
  }),
  // Each device has chats that the others lack, since their keys never leave it. So a list from elsewhere removes no group,
  // and adds only older ones, which have no keys, if they are known here and the user has not left them.
  30003: replacing('lastGroupsListUpdatedTime', async (event, signer, database) => {
    const { identifier, bookmarks } = await Nip51.getLists(event, signer);
    if (identifier !== 'Chat-Groups') return undefined;
    const isListed = `isMLSGroup = 0 AND hasLeft = 0
      AND privateGroupId IN (SELECT value FROM json_each(?))`;
    const listed = JSON.stringify(bookmarks);
    const known = await database.find(GroupDBISAR, `WHERE ${isListed}`, [listed]);
    const ids = known.map(({ privateGroupId }) => privateGroupId);
    return ({ groupsList }) => ({ groupsList: union(groupsList, ids) });
  }),
  30008: {
    newerThan: 'lastUpdatedTime',
    read: (event) => ({
      badges: JSON.stringify(Nip58.getProfileBadges(event).map(({ awardId }) => awardId)),
    }),
  },
};

function replacing(time: TimeField, read: UserUpdate['read']): UserUpdate {
  return { newerThan: time, dated: time, read };
}

/** Relays are only added: people can still be reached where they were. */
function readRelays(event: Event): Read {
  const relays = Nip65.decode(event);
  const urls = (other: string) =>
    relays.filter(({ marker }) => marker !== other).map(({ url }) => url);
  return ({ inboxRelayList, outboxRelayList }) => ({
    inboxRelayList: union(inboxRelayList, urls('write')),
    outboxRelayList: union(outboxRelayList, urls('read')),
  });
}

function union(known: readonly string[], more: string[]): string[] {
  return [...new Set([...known, ...more])];
}

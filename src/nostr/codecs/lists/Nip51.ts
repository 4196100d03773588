/**
 * Lists of people, chats, words and the like. What an author keeps to themselves is encrypted in the content.
 * https://github.com/nostr-protocol/nips/blob/master/51.md
 */

import { asList, asText, parseJson } from '../../checked.ts';
import { decryptAny } from '../../decryptAny.ts';
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import {
  CATEGORIZED_BOOKMARKS,
  CATEGORIZED_PEOPLE,
  MUTED_PEOPLE as MUTED,
  RELAY_GROUP_LIST as SIMPLE_GROUPS,
} from '../../signedKinds.ts';
import { Nip9 } from '../notes/Nip9.ts';
import { allValues, expectKind, lastText, tagsNamed, tagValue } from '../reading.ts';

export interface People {
  pubkey: string;
  mainRelay?: string;
  petName?: string;
  /** Carried along for clients that use it. */
  extra?: string;
}

export interface SimpleGroups {
  groupId: string;
  /** Empty when the list doesn't tell. */
  relay: string;
}

interface ListItems {
  people: People[];
  bookmarks: string[];
  groups: SimpleGroups[];
  words: string[];
  hashTags: string[];
}

/** The public items come first, then the private ones. */
export interface Lists extends ListItems {
  owner: string;
  identifier: string;
  createTime: number;
}

/** What somebody does not want to see. `threads` are the ids of their first events. */
interface Muted {
  hashTags?: readonly string[];
  threads?: readonly string[];
  words?: readonly string[];
}

/** When the list was written, in seconds, if that is not now. */
interface Dated {
  createdAt?: number;
}

/** Each author has one of these lists, and of the others one for each "d" tag. */
const onlyLists = new Map([
  [MUTED, 'Mute'],
  [10001, 'Pin'],
  [10005, 'Public chats'],
  [SIMPLE_GROUPS, 'Simple groups'],
]);
const listKinds = [...onlyLists.keys(), CATEGORIZED_PEOPLE, 30001, CATEGORIZED_BOOKMARKS];

export const Nip51 = {
  async createCategorizedPeople(
    { publicPeople, privatePeople }: { publicPeople: People[]; privatePeople: People[] },
    signer: Signer,
  ): Promise<Event> {
    const tags = [...Nip51.peoplesToTags(publicPeople), ['d', 'Chat-Friends']];
    const content = await Nip51.peoplesToContent({ people: privatePeople }, signer);
    return Event.from({ kind: CATEGORIZED_PEOPLE, tags, content }, signer);
  },

  async createMutePeople(
    {
      publicPeople,
      privatePeople,
      createdAt,
      ...muted
    }: { publicPeople: People[]; privatePeople: People[] } & Muted & Dated,
    signer: Signer,
  ): Promise<Event> {
    const tags = Nip51.peoplesToTags(publicPeople);
    const content = await Nip51.peoplesToContent({ people: privatePeople, ...muted }, signer);
    return Event.from({ kind: MUTED, tags, content, createdAt }, signer);
  },

  /** Writes who is muted into the last list. All else stays there, also what we don't know. */
  async changeMutePeople(
    { last, people, createdAt }: { last: Event; people: readonly string[] } & Required<Dated>,
    signer: Signer,
  ): Promise<Event> {
    const muted = new Set(people);
    const stays = ([name, value = '']: string[]) => name !== 'p' || muted.has(value);
    const tags = last.tags.filter(stays);
    const items = parseItems(await decryptContent(last.content, signer)).filter(stays);
    const listed = new Set(allValues([...tags, ...items], 'p'));
    const added = people.filter((pubkey) => !listed.has(pubkey)).map((pubkey) => ({ pubkey }));
    const content = await encryptItems([...items, ...Nip51.peoplesToTags(added)], signer);
    return Event.from({ kind: MUTED, tags, content, createdAt }, signer);
  },

  async createCategorizedBookmarks(
    { publicIds, privateIds, createdAt }: { publicIds: string[]; privateIds: string[] } & Dated,
    signer: Signer,
  ): Promise<Event> {
    const tags = [...Nip9.toTags(publicIds), ['d', 'Chat-Groups']];
    const content = await Nip51.bookmarksToContent(privateIds, signer);
    return Event.from({ kind: CATEGORIZED_BOOKMARKS, tags, content, createdAt }, signer);
  },

  async createSimpleGroupList(
    {
      publicGroups,
      privateGroups,
      createdAt,
    }: { publicGroups: SimpleGroups[]; privateGroups: SimpleGroups[] } & Dated,
    signer: Signer,
  ): Promise<Event> {
    const tags = Nip51.simpleGroupToTags(publicGroups);
    const content = await Nip51.groupsToContent(privateGroups, signer);
    return Event.from({ kind: SIMPLE_GROUPS, tags, content, createdAt }, signer);
  },

  peoplesToTags(people: People[]): string[][] {
    return people.map(({ pubkey, mainRelay = '', petName = '', extra = '' }) => [
      'p',
      pubkey,
      mainRelay,
      petName,
      extra,
    ]);
  },

  simpleGroupToTags(groups: SimpleGroups[]): string[][] {
    return groups.map(({ groupId, relay }) => ['group', groupId, relay]);
  },

  peoplesToContent(
    { people, hashTags = [], threads = [], words = [] }: { people: People[] } & Muted,
    signer: Signer,
  ): Promise<string> {
    const items = [
      ...Nip51.peoplesToTags(people),
      ...hashTags.map((hashTag) => ['t', hashTag]),
      ...words.map((word) => ['word', word]),
      ...Nip9.toTags(threads),
    ];
    return encryptItems(items, signer);
  },

  bookmarksToContent(eventIds: string[], signer: Signer): Promise<string> {
    return encryptItems(Nip9.toTags(eventIds), signer);
  },

  async groupsToContent(groups: SimpleGroups[], signer: Signer): Promise<string> {
    return groups.length ? encryptItems(Nip51.simpleGroupToTags(groups), signer) : '';
  },

  /** The private items of the user's own list, or none when they cannot be decrypted. */
  async fromContent(content: string, signer: Signer): Promise<ListItems> {
    return readItems(parseItems(await decryptContent(content, signer).catch(() => '')));
  },

  /** Fails if the private items cannot be decrypted: without them the list would seem complete. */
  async getLists(event: Event, signer: Signer): Promise<Lists> {
    expectKind(event, 'nip51', ...listKinds);
    const isOwn = event.pubkey === signer.publicKey;
    const privateItems = isOwn ? parseItems(await decryptContent(event.content, signer)) : [];
    return {
      owner: event.pubkey,
      identifier: onlyLists.get(event.kind) ?? lastText(event.tags, 'd'),
      ...readItems([...event.tags, ...privateItems]),
      createTime: event.createdAt,
    };
  },
};

function readItems(items: string[][]): ListItems {
  return {
    people: tagsNamed(items, 'p').map((item) => {
      const [, , mainRelay = '', petName = '', extra = ''] = item;
      return { pubkey: tagValue(item), mainRelay, petName, extra };
    }),
    bookmarks: allValues(items, 'e'),
    groups: tagsNamed(items, 'group').map((item) => ({
      groupId: tagValue(item),
      relay: item[2] ?? '',
    })),
    words: allValues(items, 'word'),
    hashTags: allValues(items, 't'),
  };
}

function encryptItems(items: string[][], signer: Signer): Promise<string> {
  return signer.encryptNip04(JSON.stringify(items), signer.publicKey);
}

/** Some clients write NIP-44. */
async function decryptContent(content: string, signer: Signer): Promise<string> {
  return content && decryptAny(content, signer.publicKey, signer);
}

function parseItems(text: string): string[][] {
  const items = text ? asList(parseJson(text)) : [];
  return items.map((item) => asList(item).map(asText));
}

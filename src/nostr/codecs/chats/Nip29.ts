/** Groups that a relay keeps: https://github.com/nostr-protocol/nips/blob/master/29.md */
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { CREATE_RELAY_GROUP as CREATE_GROUP, GROUP_MESSAGE as MESSAGE } from '../../signedKinds.ts';
import { Unreadable } from '../../Unreadable.ts';
import { Nip1, type Note } from '../notes/Nip1.ts';
import {
  allValues,
  expectKind,
  hasTag,
  lastText,
  lastValue,
  tagsNamed,
  tagValue,
} from '../reading.ts';
import { fullContent, subContentTags } from '../subContent.ts';
import { adminActions } from './adminActions.ts';
import { GroupActionKind } from './GroupActionKind.ts';
import type { GroupAdmin } from './GroupAdmin.ts';
import type { GroupModeration } from './GroupModeration.ts';

export interface Group {
  /** Tells groups of the same name on different relays apart. */
  id: string;
  relay: string;
  relayPubkey: string;
  groupId: string;
  private: boolean;
  closed: boolean;
  name: string;
  about: string;
  picture: string;
}

export interface GroupJoinRequest {
  requestId: string;
  groupId: string;
  pubkey: string;
  createdAt: number;
  content: string;
}

export interface GroupNote {
  groupId: string;
  note: Note;
  previous?: string[];
}

export interface GroupMessage {
  groupId: string;
  messageId: string;
  pubkey: string;
  createAt: number;
  replyId?: string;
  content: string;
  previous?: string[];
}

const MESSAGE_REPLY = 10;
const NOTE = 11;
const NOTE_REPLY = 12;
const JOIN_REQUEST = 9021;
const METADATA = 39000;
const ADMINS = 39001;
const MEMBERS = 39002;

/** Some roles need no list of permissions. */
const permissionsOf = new Map([
  ['king', GroupActionKind.all],
  ['bishop', [GroupActionKind.addUser, GroupActionKind.removeUser, GroupActionKind.deleteEvent]],
]);

export const Nip29 = {
  ...adminActions,

  encodeCreateGroup({ groupId }: { groupId: string }, signer: Signer): Promise<Event> {
    return Event.from({ kind: CREATE_GROUP, tags: [['h', groupId]] }, signer);
  },

  encodeGroupMessageReply(
    {
      groupId,
      content,
      replyId,
      subContent,
      createAt,
    }: {
      groupId: string;
      content: string;
      replyId?: string;
      subContent?: string;
      createAt?: number;
    },
    signer: Signer,
  ): Promise<Event> {
    const reply = replyId ? [['q', replyId, '', '']] : [];
    const tags = [['h', groupId], ...reply, ...subContentTags(subContent)];
    return Event.from({ kind: MESSAGE, tags, content, createdAt: createAt }, signer);
  },

  decodeMetadata(event: Event, relay: string): Group {
    expectKind(event, 'nip29', METADATA);
    const { tags } = event;
    const groupId = lastText(tags, 'd');
    return {
      id: `${relay}'${groupId}`,
      relay,
      relayPubkey: event.pubkey,
      groupId,
      private: !hasTag(tags, 'public'),
      closed: !hasTag(tags, 'open'),
      name: lastText(tags, 'name'),
      about: lastText(tags, 'about'),
      picture: lastText(tags, 'picture'),
    };
  },

  decodeGroupAdmins(event: Event): GroupAdmin[] {
    expectKind(event, 'nip29', ADMINS);
    return keyTags(event.tags).map(([, pubkey = '', role, ...labels]) => {
      if (role === undefined) throw new Unreadable(`The admin ${pubkey} has no role`);
      const permissions = permissionsOf.get(role) ?? labels.map(GroupActionKind.fromString);
      return { pubkey, role, permissions };
    });
  },

  decodeGroupMembers(event: Event): string[] {
    expectKind(event, 'nip29', MEMBERS);
    return keyTags(event.tags).map(tagValue);
  },

  decodeModeration(event: Event): GroupModeration {
    expectKind(event, 'nip29', ...GroupActionKind.all.map(({ kind }) => kind));
    const { tags } = event;
    return {
      moderationId: event.id,
      groupId: lastText(tags, 'h'),
      pubkey: event.pubkey,
      createdAt: event.createdAt,
      content: event.content,
      actionKind: GroupActionKind.fromKind(event.kind),
      previous: Nip29.getPrevious(tags),
      users: allValues(tags, 'p'),
      permissions: allValues(tags, 'permission'),
      eventId: lastText(tags, 'e'),
      private: hasTag(tags, 'private'),
      closed: hasTag(tags, 'closed'),
      name: lastText(tags, 'name'),
      about: lastText(tags, 'about'),
      picture: lastText(tags, 'picture'),
    };
  },

  decodeJoinRequest(event: Event): GroupJoinRequest {
    expectKind(event, 'nip29', JOIN_REQUEST);
    return {
      requestId: event.id,
      groupId: lastText(event.tags, 'h'),
      pubkey: event.pubkey,
      createdAt: event.createdAt,
      content: event.content,
    };
  },

  decodeGroupNote(event: Event): GroupNote {
    expectKind(event, 'nip29', NOTE, NOTE_REPLY);
    const note = Nip1.decodeNote(event);
    return { groupId: note.groupId, note, previous: Nip29.getPrevious(event.tags) };
  },

  decodeGroupMessage(event: Event): GroupMessage {
    expectKind(event, 'nip29', MESSAGE, MESSAGE_REPLY);
    const { tags } = event;
    return {
      groupId: lastText(tags, 'h'),
      messageId: event.id,
      pubkey: event.pubkey,
      createAt: event.createdAt,
      replyId: lastValue(tags, 'q'),
      content: fullContent(event),
      previous: Nip29.getPrevious(tags),
    };
  },

  getGroupIdFromEvent({ tags }: Event): string | undefined {
    const tag = tags.find(([name]) => name === 'd' || name === 'h');
    return tag && tagValue(tag);
  },

  /** The first characters of the ids of recent events, by which a relay sees that the event belongs here. */
  getPrevious(tags: string[][]): string[] {
    return tagsNamed(tags, 'previous')[0]?.slice(1) ?? [];
  },
};

/** The tags that name a user by a key. */
function keyTags(tags: string[][]): string[][] {
  return tagsNamed(tags, 'p').filter((tag) => /^[a-f0-9]{64}$/i.test(tagValue(tag)));
}

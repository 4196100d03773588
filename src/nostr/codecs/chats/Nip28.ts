/** Public channels: https://github.com/nostr-protocol/nips/blob/master/28.md */
import { asObject, parseJson } from '../../checked.ts';
import { Event, type EventDraft } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { CHANNEL_MESSAGE as MESSAGE, CHANNEL_METADATA as METADATA } from '../../signedKinds.ts';
import { Unreadable } from '../../Unreadable.ts';
import { Nip10, type Thread } from '../notes/Nip10.ts';
import { allValues, expectKind, lastTag, textOf } from '../reading.ts';
import { fullContent, subContentTags } from '../subContent.ts';

export interface Channel {
  channelId: string;
  name: string;
  about: string;
  picture: string;
  pinned?: string;
  /** Who has written the event. */
  owner: string;
  relay?: string;
  members?: string[];
  /** 0 when the event only changes the channel. */
  createdAt: number;
  /** 0 when the event creates the channel. */
  updateTime: number;
}

export interface ChannelMessage {
  channelId: string;
  sender: string;
  content: string;
  thread: Thread;
  createTime: number;
}

/** What a message tells about a group; most are just messages. */
export type GroupActionsType =
  | 'message'
  | 'invite'
  | 'request'
  | 'join'
  | 'add'
  | 'leave'
  | 'remove'
  | 'updateName'
  | 'updatePinned';

interface OutgoingChannelMessage {
  channelId: string;
  content: string;
  type?: GroupActionsType;
  subContent?: string;
}

const CREATION = 40;

export const Nip28 = {
  setChannelMetaData(
    {
      channelId,
      relay,
      name,
      about,
      picture,
      pinned = [],
      members = [],
    }: {
      channelId: string;
      relay: string;
      name: string;
      about: string;
      picture: string;
      /** Only the first one is shown. */
      pinned?: string[];
      members?: string[];
    },
    signer: Signer,
  ): Promise<Event> {
    const tags = [['e', channelId, relay], ...members.map((member) => ['p', member])];
    const content = JSON.stringify({ name, about, picture, pinned: pinned[0] });
    return Event.from({ kind: METADATA, tags, content }, signer);
  },

  sendChannelMessage(message: OutgoingChannelMessage, signer: Signer): Promise<Event> {
    return Event.from(Nip28.draftChannelMessage(message), signer);
  },

  /** Returns the message unsigned. Notices, which only this device has, are stored like this. */
  draftChannelMessage({
    channelId,
    content,
    type = 'message',
    subContent,
  }: OutgoingChannelMessage): EventDraft {
    const tags = [
      ...Nip10.toTags({ root: Nip10.rootTag(channelId) }),
      ...subContentTags(subContent),
      ...(type === 'message' ? [] : [['type', type]]),
    ];
    return { kind: MESSAGE, tags, content };
  },

  getChannelCreation(event: Event): Channel {
    expectKind(event, 'nip28', CREATION);
    const { name = '', about = '', picture = '', pinned } = readTexts(event.content);
    return {
      channelId: event.id,
      name,
      about,
      picture,
      pinned,
      owner: event.pubkey,
      createdAt: event.createdAt,
      updateTime: 0,
    };
  },

  /** Returns an empty channel, older than any other, if the event cannot be read. */
  getChannelMetadata(event: Event): Channel {
    try {
      return readMetadata(event);
    } catch {
      return {
        channelId: event.id,
        name: '',
        about: '',
        picture: '',
        owner: '',
        relay: '',
        createdAt: 0,
        updateTime: 0,
      };
    }
  },

  getChannelMessage(event: Event): ChannelMessage {
    expectKind(event, 'nip28', MESSAGE);
    const thread = Nip10.fromTags(event.tags);
    return {
      channelId: thread.root.eventId,
      sender: event.pubkey,
      content: fullContent(event),
      thread,
      createTime: event.createdAt,
    };
  },
};

function readMetadata(event: Event): Channel {
  expectKind(event, 'nip28', METADATA);
  const { name, about, picture, pinned } = readTexts(event.content);
  const [, channelId, relay] = lastTag(event.tags, 'e', 3);
  if (
    channelId === undefined ||
    name === undefined ||
    about === undefined ||
    picture === undefined
  ) {
    throw new Unreadable('The channel is not described');
  }
  return {
    channelId,
    name,
    about,
    picture,
    pinned,
    owner: event.pubkey,
    relay,
    members: allValues(event.tags, 'p'),
    createdAt: 0,
    updateTime: event.createdAt,
  };
}

function readTexts(content: string) {
  const { name, about, picture, pinned } = asObject(parseJson(content));
  return {
    name: textOf(name),
    about: textOf(about),
    picture: textOf(picture),
    pinned: textOf(pinned),
  };
}

/** Events: https://github.com/nostr-protocol/nips/blob/master/01.md */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { asInteger, asList, asObject, asText } from './checked.ts';
import { currentUnixTimestampSeconds } from './currentUnixTimestampSeconds.ts';
import type { Signer } from './Signer.ts';
import { Unreadable } from './Unreadable.ts';

/** Plain data: it crosses threads by being copied. */
export interface Event {
  readonly id: string;
  /** In lower case, like everything hexadecimal here. */
  readonly pubkey: string;
  /** In seconds. */
  readonly createdAt: number;
  readonly kind: number;
  readonly tags: string[][];
  readonly content: string;
  /** Empty until the event is signed. */
  readonly sig: string;
  /** The event came in a seal, which its author has signed. */
  readonly isSealed?: true;
  /** The subscription that brought it. */
  readonly subscriptionId?: string;
}

/** What an author decides about an event. */
export interface EventDraft {
  kind: number;
  tags?: string[][];
  content?: string;
  /** Now, when it is left out. */
  createdAt?: number;
}

/** How relays and other apps write an event. */
export interface EventJson {
  id: string;
  pubkey: string;
  created_at: number;
  kind: number;
  tags: string[][];
  content: string;
  sig: string;
}

export const Event = {
  async from(draft: EventDraft, signer: Signer): Promise<Event> {
    return signer.signEvent(Event.unsigned(draft, signer.publicKey));
  },

  unsigned({ kind, tags = [], content = '', createdAt }: EventDraft, publicKey: string): Event {
    const event = {
      pubkey: publicKey.toLowerCase(),
      createdAt: createdAt || currentUnixTimestampSeconds(),
      kind,
      tags,
      content,
    };
    return { id: Event.processEventId(event), ...event, sig: '' };
  },

  processEventId({
    pubkey,
    createdAt,
    kind,
    tags,
    content,
  }: Pick<Event, 'pubkey' | 'createdAt' | 'kind' | 'tags' | 'content'>): string {
    const text = JSON.stringify([0, pubkey.toLowerCase(), createdAt, kind, tags, content]);
    return bytesToHex(sha256(utf8ToBytes(text)));
  },

  toJson({ id, pubkey, createdAt, kind, tags, content, sig }: Event): EventJson {
    return { id, pubkey, created_at: createdAt, kind, tags, content, sig };
  },

  /** Fails if a field is missing or of another type. Does not check the signature. */
  fromJson(json: unknown): Event {
    const { id, pubkey, created_at, kind, tags, content, sig } = asObject(json);
    return {
      id: asText(id),
      pubkey: asText(pubkey).toLowerCase(),
      createdAt: timeOf(created_at),
      kind: asInteger(kind),
      tags: asList(tags).map((tag) => asList(tag).map(entryOf)),
      content: asText(content),
      sig: asText(sig ?? ''),
    };
  },
};

/** Larger numbers are no dates: a conversation with such a message could not be drawn. */
function timeOf(value: unknown): number {
  const time = asInteger(value);
  if (time < 0 || time >= 10_000_000_000) throw new Unreadable('This is no time');
  return time;
}

/** Some clients write numbers, and mean text. */
function entryOf(value: unknown): string {
  return value instanceof Object ? asText(value) : String(value);
}

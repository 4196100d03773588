/** Private messages: https://github.com/nostr-protocol/nips/blob/master/17.md */
import { currentUnixTimestampSeconds } from '../../currentUnixTimestampSeconds.ts';
import { Event } from '../../Event.ts';
import type { NostrTasks, Wrapping } from '../../NostrTasks.ts';
import type { Signer } from '../../Signer.ts';
import { PRIVATE_FILE as FILE, PRIVATE_TEXT as TEXT } from '../../signedKinds.ts';
import { allValues, expectKind } from '../reading.ts';
import { subContentTags } from '../subContent.ts';
import { SEAL } from './Nip59.ts';

/** How to read a file that was encrypted before its upload. */
export interface EncryptedFile {
  mimeType: string;
  algorithm: string;
  key: string;
  nonce: string;
}

interface InnerEvent {
  content: string;
  /** Left out for a group, which has `members`. */
  receiver?: string;
  members?: string[];
  subject?: string;
  replyId?: string;
  /** When the message ends, in seconds. */
  expiration?: number;
  subContent?: string;
  encryptedFile?: EncryptedFile;
  createdAt?: number;
}

const RELAYS = 10050;
const TWO_DAYS = 172_800;

export const Nip17 = {
  encodeInnerEvent(message: InnerEvent, signer: Signer): Promise<Event> {
    const { content, encryptedFile, createdAt } = message;
    const kind = encryptedFile ? FILE : TEXT;
    return Event.from({ kind, tags: tagsOf(message), content, createdAt }, signer);
  },

  /**
   * Seals and wraps the event, so that only the receiver can see who has written it. If the wrap is given no time, it gets
   * one that says nothing.
   */
  async encode(
    innerEvent: Event,
    wrapping: Wrapping,
    signer: Signer,
    tasks: NostrTasks,
  ): Promise<Event> {
    const text = JSON.stringify(Event.toJson({ ...innerEvent, sig: '' }));
    const content = await signer.encryptNip44(text, wrapping.receiver);
    const createdAt = randomTimeUpTo2DaysInThePast();
    const seal = await Event.from({ kind: SEAL, content, createdAt }, signer);
    return tasks.wrapEvent(seal, { createdAt: randomTimeUpTo2DaysInThePast(), ...wrapping });
  },

  /** Where somebody wants to get private messages. */
  decodeDMRelays(event: Event): string[] {
    expectKind(event, 'nip17', RELAYS);
    return allValues(event.tags, 'relay');
  },
};

function tagsOf(message: InnerEvent): string[][] {
  const {
    receiver,
    members = [],
    replyId,
    expiration,
    subContent,
    subject,
    encryptedFile,
  } = message;
  const others = members.filter((member) => member !== receiver);
  return [
    ...(receiver ? [receiver, ...others] : others).map((publicKey) => ['p', publicKey]),
    ...(replyId ? [['e', replyId, '']] : []),
    ...(expiration === undefined ? [] : [['expiration', String(expiration)]]),
    ...subContentTags(subContent),
    ...(subject ? [['subject', subject]] : []),
    ...(encryptedFile ? fileTags(encryptedFile) : []),
  ];
}

function fileTags({ mimeType, key, nonce }: EncryptedFile): string[][] {
  return [
    ['file-type', mimeType],
    ['encryption-algorithm', 'aes-gcm'],
    ['decryption-key', key],
    ['decryption-nonce', nonce],
  ];
}

/** Hides when a message was written. */
function randomTimeUpTo2DaysInThePast(): number {
  return currentUnixTimestampSeconds() - Math.floor(Math.random() * TWO_DAYS);
}

/** What somebody has written to the user, decrypted. */
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { Unreadable } from '../../Unreadable.ts';
import { Nip19 } from '../identifiers/Nip19.ts';
import { allValues, lastText, lastValue } from '../reading.ts';
import { fullContent } from '../subContent.ts';

export interface EDMessage {
  sender: string;
  /** Empty when a group received it. */
  receiver: string;
  createdAt: number;
  content: string;
  /** Empty when it is no reply. */
  replyId: string;
  /** When the message ends, in seconds. */
  expiration?: string;
  groupId?: string;
  subject?: string;
  members?: string[];
  mimeType?: string;
  algorithm?: string;
  /** The key of a file. */
  secret?: string;
  nonce?: string;
}

const NIP04_MESSAGE = 4;
const NIP44_MESSAGES = [14, 44];
const INNER_MESSAGES = [14, 15];

export const EDMessage = {
  /** Reads an event whose content is encrypted. Returns nothing for other kinds. */
  async fromEncrypted(event: Event, signer: Signer): Promise<EDMessage | undefined> {
    const isNip04 = event.kind === NIP04_MESSAGE;
    if (!isNip04 && !NIP44_MESSAGES.includes(event.kind)) return undefined;
    const { pubkey: sender, createdAt, tags } = event;
    const receiver = lastText(tags, 'p');
    const peer = receiver === signer.publicKey ? sender : receiver;
    if (![sender, receiver].includes(signer.publicKey)) {
      throw new Unreadable(`not correct receiver, is not ${isNip04 ? 'nip4' : 'nip44'} compatible`);
    }
    const payload = fullContent(event);
    return {
      sender,
      receiver,
      createdAt,
      content: await (isNip04
        ? signer.decryptNip04(payload, peer)
        : signer.decryptNip44(payload, peer)),
      replyId: lastText(tags, 'e'),
      expiration: lastValue(tags, 'expiration'),
    };
  },

  /** Reads an event that was in a gift wrap. Returns nothing for other kinds. */
  fromInnerEvent(event: Event, publicKey: string): EDMessage | undefined {
    if (!INNER_MESSAGES.includes(event.kind)) return undefined;
    const { pubkey: sender, createdAt, tags } = event;
    // Some apps name everybody, and some leave out who writes.
    const people = new Set([sender, ...allValues(tags, 'p')]);
    const [receiver = publicKey, ...others] = [...people].filter((person) => person !== sender);
    const message = {
      sender,
      receiver,
      createdAt,
      content: fullContent(event),
      replyId: lastText(tags, 'e') || quotedId(tags),
      expiration: lastValue(tags, 'expiration'),
      mimeType: lastValue(tags, 'file-type'),
      algorithm: lastValue(tags, 'encryption-algorithm'),
      secret: lastValue(tags, 'decryption-key'),
      nonce: lastValue(tags, 'decryption-nonce'),
    };
    if (!others.length) return message;
    const members = [...people].sort();
    return {
      ...message,
      receiver: '',
      groupId: generateChatRoomID(members),
      subject: lastValue(tags, 'subject'),
      members,
    };
  },
};

/** Returns the same id for the same people. */
export function generateChatRoomID(members: string[]): string {
  return bytesToHex(md5(utf8ToBytes(members.toSorted().join(''))));
}

/** A quoted message counts as the one that is answered, if the event names no other. */
function quotedId(tags: string[][]): string {
  const ids = allValues(tags, 'q').map((value) =>
    /^(nevent|naddr)/.test(value) ? Nip19.decodeShareableEntity(value).special : value,
  );
  return ids.find(Boolean) ?? '';
}

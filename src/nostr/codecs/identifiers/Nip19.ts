/** Keys and events as people pass them on: https://github.com/nostr-protocol/nips/blob/master/19.md */
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { bech32 } from '@scure/base';

/** An identifier that also tells where to look. */
interface ShareableEntity {
  /** "nprofile", "nevent" or "naddr"; empty when the text cannot be read. */
  prefix: string;
  /** The public key or the event's id; of an "naddr" the value of its "d" tag. */
  special: string;
  relays: string[];
  author?: string;
  kind?: number;
}

const SPECIAL = 0;
const RELAY = 1;
const AUTHOR = 2;
const KIND = 3;
const LONGEST_VALUE = 255;

export const Nip19 = {
  encodePubkey: (publicKey: string) => encode('npub', publicKey),
  encodePrivkey: (privateKey: string) => encode('nsec', privateKey),
  encodeNote: (eventId: string) => encode('note', eventId),

  decodePubkey: (text: string) => decodeOrNothing('npub', text),
  decodeNote: (text: string) => decodeOrNothing('note', text),
  /** Fails when the text is damaged, so that somebody who typed their key hears of it. */
  decodePrivkey(text: string): string {
    try {
      return decode('nsec', text);
    } catch {
      throw new Error('This key is damaged'); // the reason would quote it
    }
  },

  /** Leaves out relays whose address is too long for it. */
  encodeShareableEntity(publicKey: string, relays: string[]): string {
    const addresses = relays.map(utf8ToBytes).filter(({ length }) => length <= LONGEST_VALUE);
    const bytes = [
      ...record(SPECIAL, hexToBytes(publicKey)),
      ...addresses.flatMap((address) => record(RELAY, address)),
    ];
    return bech32.encode('nprofile', bech32.toWords(Uint8Array.from(bytes)), false);
  },

  decodeShareableEntity(text: string): ShareableEntity {
    try {
      const { prefix, bytes } = bech32.decodeToBytes(text);
      return readRecords(prefix, bytes);
    } catch {
      return { prefix: '', special: '', relays: [] };
    }
  },
};

function encode(prefix: string, hex: string): string {
  try {
    return bech32.encodeFromBytes(prefix, hexToBytes(hex));
  } catch {
    return '';
  }
}

function decode(expected: string, text: string): string {
  const { prefix, bytes } = bech32.decodeToBytes(text);
  return prefix === expected && bytes.length === 32 ? bytesToHex(bytes) : '';
}

function decodeOrNothing(prefix: string, text: string): string {
  try {
    return decode(prefix, text);
  } catch {
    return '';
  }
}

function record(type: number, value: Uint8Array): number[] {
  return [type, value.length, ...value];
}

/** Each record is its type, its length and its value. Unknown types are left out. */
function readRecords(prefix: string, bytes: Uint8Array): ShareableEntity {
  const entity: ShareableEntity = { prefix, special: '', relays: [] };
  let rest = bytes;
  while (rest.length) {
    const [type, length = Number.NaN] = rest;
    const value = rest.subarray(2, 2 + length);
    if (value.length !== length) throw new Error('A record is cut off');
    if (type === SPECIAL) entity.special = prefix === 'naddr' ? toText(value) : bytesToHex(value);
    if (type === RELAY) entity.relays.push(toText(value));
    if (type === AUTHOR) entity.author = bytesToHex(value);
    if (type === KIND) entity.kind = new DataView(value.slice().buffer).getUint32(0);
    rest = rest.subarray(2 + length);
  }
  return entity;
}

function toText(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}

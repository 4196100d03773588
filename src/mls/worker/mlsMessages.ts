import {
  decodeMlsMessage,
  encodeMlsMessage,
  type KeyPackage,
  type MLSMessage,
  type PrivateMessage,
} from 'ts-mls';
import { Unreadable } from '../../nostr/Unreadable.ts';

export function encodeKeyPackage(keyPackage: KeyPackage): Uint8Array {
  return encodeMlsMessage({ version: 'mls10', wireformat: 'mls_key_package', keyPackage });
}

export function decodeKeyPackage(bytes: Uint8Array): KeyPackage {
  const message = decode(bytes);
  if (message?.wireformat !== 'mls_key_package') throw new Unreadable('This is no key package');
  return message.keyPackage;
}

export function encodePrivateMessage(privateMessage: PrivateMessage): Uint8Array {
  return encodeMlsMessage({ version: 'mls10', wireformat: 'mls_private_message', privateMessage });
}

export function decodePrivateMessage(bytes: Uint8Array): PrivateMessage {
  const message = decode(bytes);
  if (message?.wireformat !== 'mls_private_message') {
    throw new Unreadable('This is no message to a group');
  }
  return message.privateMessage;
}

function decode(bytes: Uint8Array): MLSMessage | undefined {
  return decodeStart(bytes)?.[0];
}

/** Reads the message at the beginning of the bytes. Returns it with the place where it ends. */
export function decodeStart(bytes: Uint8Array): [MLSMessage, end: number] | undefined {
  try {
    return decodeMlsMessage(bytes, 0);
  } catch {
    return undefined; // cut off in the middle
  }
}

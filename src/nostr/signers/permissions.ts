import { GroupActionKind } from '../codecs/chats/GroupActionKind.ts';
import * as signedKinds from '../signedKinds.ts';

// What a signer is asked to allow once and for all, so that it does not ask people about each message.
const { all, createInvite } = GroupActionKind;
const signed = [...Object.values(signedKinds), ...[...all, createInvite].map(({ kind }) => kind)];
const ciphers = ['nip04_encrypt', 'nip04_decrypt', 'nip44_encrypt', 'nip44_decrypt'];

/** The app has asked for these since its first version. */
const appKinds = [
  ...[22242, 22456, 24242, 27235, 3, 4, 6, 7, 9, 10, 11, 12, 13, 14, 15, 8, 1059],
  ...[30000, 30001, 30003, 1, 0, 10100, 10101, 10102, 10103, 10104, 25050],
  ...[10000, 10002, 10005, 10009, 10050, 30008, 30009, 9734, 9733, 23194],
  ...[40, 41, 42, 43, 9000, 9001, 9002, 9003, 9004, 9005, 9006, 9007, 9021, 39000, 39001, 39002],
];

/** For an app on this phone, in JSON. */
export function defaultPermissions(): string {
  return JSON.stringify([
    ...[...new Set([...appKinds, ...signed])].map((kind) => ({ type: 'sign_event', kind })),
    ...['sign_message', ...ciphers].map((type) => ({ type, kind: null })),
  ]);
}

/** For a remote signer. */
export function defaultPermissionsForNIP46(): string {
  return [...signed.map((kind) => `sign_event:${kind}`), ...ciphers].join(', ');
}

import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { contactOfModuleAction } from '../../vl_common/scheme/moduleActionLink.ts';
import { tryDecodeNostrScheme } from './tryDecodeNostrScheme.ts';

test('a key becomes a card of its owner, by the name that everybody knows', async ({
  ann,
  bob,
}) => {
  const { account } = ann.core;
  const { publicKey } = bob.signer;
  const details = { name: 'Bob', nickName: 'Bear', about: 'Bakes', lastUpdatedTime: 1 };
  await account.saveUserToDB(publicKey, details);
  const npub = Nip19.encodePubkey(publicKey);
  for (const text of [npub, ` nostr:${npub}\n`, Nip19.encodeShareableEntity(publicKey, [])]) {
    const { type, content } = JSON.parse((await tryDecodeNostrScheme(text, account)) ?? '{}');
    expect({ type, ...content }).toMatchObject({ type: '3', title: 'Bob', content: 'Bakes' });
    expect(contactOfModuleAction(content.link)).toBe(publicKey);
  }
  for (const text of [`Ask ${npub}`, npub.slice(0, -1), Nip19.encodeNote(publicKey), ''])
    expect(await tryDecodeNostrScheme(text, account)).toBeUndefined();
});

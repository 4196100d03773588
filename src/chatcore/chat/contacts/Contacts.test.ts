import { expect, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { Nip17 } from '../../../nostr/codecs/chats/Nip17.ts';
import { Nip1 } from '../../../nostr/codecs/notes/Nip1.ts';
import type { Event } from '../../../nostr/Event.ts';
import { withResolvers } from '../../../platform/threads/withResolvers.ts';

async function wrapProfile(from: Person, to: Person, name: string): Promise<Event> {
  const profile = await Nip1.setMetadata({ content: JSON.stringify({ name }) }, from.signer);
  const receiver = to.signer.publicKey;
  return Nip17.encode(profile, { receiver }, from.signer, from.client.needs.nostr);
}

async function send(from: Person, wrap: Event): Promise<void> {
  const { connect, relay } = from.core.circle;
  expect(await connect.sendEvent(wrap, { toRelays: [relay] })).toMatchObject({ status: true });
}

async function sendProfile(from: Person, to: Person, name: string): Promise<void> {
  await send(from, await wrapProfile(from, to, name));
}

/** So that the first one knows of the other. */
async function hearOf(person: Person, other: Person): Promise<void> {
  await person.core.account.getUserInfo(other.signer.publicKey);
}

const nameOf = (person: Person, seenBy: Person) =>
  seenBy.core.account.getUserNotifier(person.signer.publicKey).value.name;

test('what could not be handled comes again, and holds nothing up', async ({ ann, bob, peers }) => {
  await hearOf(ann, bob);
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const handle = vi.spyOn(ann.core.account.profile, 'handleEvent');
  handle.mockRejectedValueOnce(new Error('No space left'));
  await sendProfile(bob, ann, 'Bob');
  await expect.poll(() => log.mock.calls.length).toBe(1);

  const { promise: slow, resolve: finish } = withResolvers();
  handle.mockReturnValueOnce(slow);
  await sendProfile(ann, ann, 'Ann');
  await sendProfile(ann, ann, 'Annie');
  await expect.poll(() => nameOf(ann, ann)).toBe('Annie');

  finish();
  await ann.enterCircle(peers.relayUrl);
  await expect.poll(() => nameOf(bob, ann)).toBe('Bob');
  log.mockRestore();
});

test('nobody keeps a message away by sending a copy of it first', async ({ ann, bob }) => {
  await hearOf(ann, bob);
  const wrap = await wrapProfile(bob, ann, 'Bob');
  const opened = vi.spyOn(ann.signer, 'openGiftWrap');
  const copy = { receiver: ann.signer.publicKey };
  await send(bob, await bob.client.needs.nostr.wrapEvent(wrap, copy));
  await expect.poll(() => opened.mock.settledResults).toMatchObject([{ type: 'fulfilled' }]);
  await send(bob, wrap);
  await expect.poll(() => nameOf(bob, ann)).toBe('Bob');
});

test('who only knows the key of the user does not get among the people of their circle', async ({
  ann,
  bob,
  cid,
}) => {
  const { account, groups } = ann.core;
  await hearOf(ann, cid);
  const opened = vi.spyOn(ann.signer, 'openGiftWrap');
  await sendProfile(bob, ann, 'Cid');
  const keyPackage = await bob.core.groups.keyPackages.getKeyPackageEventForGroup();
  const receiver = ann.signer.publicKey;
  await send(bob, await Nip17.encode(keyPackage, { receiver }, bob.signer, bob.client.needs.nostr));
  await sendProfile(cid, ann, 'Cid');
  await expect.poll(() => nameOf(cid, ann)).toBe('Cid');
  await expect.poll(() => opened.mock.settledResults.length).toBe(3);
  expect(account.userCache.has(bob.signer.publicKey)).toBe(false);
  const reachable = await groups.keyPackages.store.getAllUsersWithLocalKeyPackages();
  expect(reachable).not.toContain(bob.signer.publicKey);
});

test('who is blocked is not heard', async ({ ann, bob }) => {
  await hearOf(ann, bob);
  const { blockList } = ann.core.account;
  const { publicKey } = bob.signer;
  const handle = vi.spyOn(ann.core.account.profile, 'handleEvent');
  expect(await blockList.removeBlockList([publicKey])).toMatchObject({
    message: 'blockList empty',
  });
  expect(await blockList.addToBlockList(publicKey)).toMatchObject({ status: true });
  expect(await blockList.addToBlockList(publicKey)).toMatchObject({ status: false });
  expect(await blockList.addToBlockList(ann.signer.publicKey)).toMatchObject({ status: false });

  const opened = vi.spyOn(ann.signer, 'openGiftWrap');
  await sendProfile(bob, ann, 'Bob');
  await expect.poll(() => opened.mock.settledResults).toMatchObject([{ type: 'fulfilled' }]);
  expect(await blockList.removeBlockList([publicKey])).toMatchObject({ status: true });
  await sendProfile(bob, ann, 'Bobby');
  await expect.poll(() => nameOf(bob, ann)).toBe('Bobby');
  const heard = handle.mock.calls.filter(([{ pubkey }]) => pubkey === publicKey);
  expect(heard).toHaveLength(1);
});

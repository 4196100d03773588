/*
 * Makes two admins change one group from the same state and checks that every screen settles on
 * one history. Ann, Bob and Dan are driven through code, Cem, Dora and Eli through pages. Bob
 * alone connects through a `MoodyRelay`, which holds his change back while Ann's goes out, and
 * `release` lets it follow. Cem sees the changes arrive one by one, Dora finds them all on her
 * return, and Eli comes in through one of them.
 */
import type { Page } from 'playwright';
import { onTestFinished, vi } from 'vitest';
import { localOperator } from '../../dev/localOperator.ts';
import { startPeers } from '../../dev/startPeers.ts';
import { MessageDBISAR } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { currentUnixTimestampSeconds } from '../../src/nostr/currentUnixTimestampSeconds.ts';
import { withResolvers } from '../../src/platform/threads/withResolvers.ts';
import { InviteLink } from '../../src/vl_common/scheme/InviteLink.ts';
import { join as enterGroup, keysOf, meet, nobody } from '../clients/groups.ts';
import { Person } from '../clients/Person.ts';
import { isGroupEvent, MoodyRelay } from '../support/MoodyRelay.ts';
import { expectConversation, join, openChat, readInvitation, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { createAccount, joinRelay } from './signUp.ts';

test('when two admins change a group at once, all screens end up telling the same', async ({
  person,
}) => {
  const peers = await startPeers({ mostFrames: Number.POSITIVE_INFINITY });
  onTestFinished(() => peers.close());
  const relay = await MoodyRelay.start(peers.relayUrl);
  const enter = async (name: string, relayUrl = peers.relayUrl) => {
    const somebody = await Person.signUp(localOperator(peers));
    await somebody.enterCircle(relayUrl);
    onTestFinished(() => somebody.leaveCircle());
    await somebody.core.account.profile.updateProfile({ name });
    return somebody;
  };
  // The three enter one after another. Only Bob gets the address of the relay that can hold frames
  // back; the others reach the peers' relay directly.
  const [ann, bob, dan] = [await enter('Ann'), await enter('Bob', relay.url), await enter('Dan')];
  await meet(ann, bob, dan);
  const [cem, dora, eli] = await Promise.all([person(), person(), person()]);
  const keyOf = async (page: Page, name: string) => {
    await createAccount(page, name);
    await joinRelay(page, peers.relayUrl);
    const link = await readInvitation(page);
    const invitation = InviteLink.read(link, new URL(link).origin);
    if (invitation?.type !== 'oneTime') throw new Error('The link has no key package');
    const { keypackage, pubkey } = invitation;
    // Hands Ann the key package from the page's invitation, without which she could not add its
    // owner. Eli's is taken now as well, though she is added much later.
    await ann.core.groups.inviteLinks.handleOneTimeInviteLink(keypackage, [], pubkey);
    return pubkey;
  };
  const [cemsKey, dorasKey, elisKey] = await Promise.all([
    keyOf(cem, 'Cem'),
    keyOf(dora, 'Dora'),
    keyOf(eli, 'Eli'),
  ]);

  const members = [...keysOf([ann, bob, dan]), cemsKey, dorasKey];
  // The order of `admins` matters: Bob stands first although Ann creates the group, and that
  // decides whose change wins below.
  const trip = { name: 'Trip', members, admins: keysOf([bob, ann]) };
  const group = await ann.core.groups.createMLSGroup(trip, nobody);
  if (!group) throw new Error('There is no key package');
  await enterGroup(bob, group);
  for (const page of [cem, dora]) await join(page, 'Trip');
  await write(cem, '1: Hello');
  await expectConversation(dora, '1: Hello');
  // Closed before either change is made, so that Dora has to work out the result from both at once
  // when she returns.
  await dora.close();

  // Bob's change counts, since he is the first admin, but reaches the relay last.
  const { promise: isReleased, resolve: release } = withResolvers();
  // Infinity means that Bob has not made his change yet: no clock reading exceeds it, so the wait
  // below cannot end too early.
  let madeAt = Number.POSITIVE_INFINITY;
  relay.toRelay = async (frame) => {
    if (!isGroupEvent(frame)) return frame;
    madeAt = frame[1].created_at;
    // Holds back group events only; other frames pass at once. After `release` the promise stays
    // resolved, so later group events are no longer delayed.
    await isReleased;
    return frame;
  };
  const { privateGroupId } = group;
  // Not awaited here: its event is held until `release`, which is called further down, so waiting
  // at this point could block the test for good.
  const removing = bob.core.groups.removeMembersFromPrivateGroup(privateGroupId, keysOf([dan]));
  // Gives Ann's change a later second than Bob's: if his was made at 100, she starts when the
  // clock reads 101.
  await vi.waitUntil(() => currentUnixTimestampSeconds() > madeAt, 5000);
  await ann.core.groups.addMembersToPrivateGroup(privateGroupId, [elisKey], nobody);
  await expectChanges(cem, 'Eli joined the group');
  // Written while Cem knows only Ann's change. The message has to survive when Bob's change
  // arrives and takes precedence.
  await write(cem, '2: Who is Eli?');
  release();
  await removing;

  // Bob's change comes first in the final order, although Cem saw Ann's first. `expectChanges`
  // compares the order too.
  const changes = ['Dan is no longer in the group', 'Eli joined the group'];
  await expectChanges(cem, ...changes);
  await join(eli, 'Trip');
  // Quick changes run ahead of the clock, and Eli has not seen what was written before she came.
  const messages = await bob.core.circle.database.find(
    MessageDBISAR,
    'WHERE groupId = ? ORDER BY createTime DESC LIMIT 1',
    [privateGroupId],
  );
  const newest = messages[0]?.createTime ?? 0;
  // Eli's message has to be the newest for everybody. If the last one is dated 205 and the clock
  // reads 203, this waits until 206; with no message found, it ends at once.
  await vi.waitUntil(() => currentUnixTimestampSeconds() > newest, 10_000);
  await write(eli, '3: It is me');
  // A new page in Dora's context finds her account in the shared storage.
  const back = await dora.context().newPage();
  await back.goto('/');
  await openChat(back, 'Trip');
  // Eli's page is left out here, because the first two messages were written before she joined.
  for (const page of [cem, back]) {
    await expectConversation(page, '1: Hello', '2: Who is Eli?', '3: It is me');
    await expectChanges(page, ...changes);
  }
  // The list of chats has to agree as well: each row shows Eli's message as the latest one.
  for (const page of [cem, back, eli]) {
    await page.getByRole('button', { name: 'Back' }).click();
    const row = page.getByRole('listitem').filter({ hasText: 'Trip' });
    await expect(row).toContainText('3: It is me');
  }
});

/** Expects these notices about members in the conversation, each once. */
async function expectChanges(page: Page, ...changes: string[]): Promise<void> {
  const notices = page
    .getByRole('main')
    .last()
    .getByText(/ (joined|is no longer in) the group$/);
  await expect(notices).toHaveText(changes);
}

/*
 * Gives a test a chat partner who acts through code while Ada acts on a real page. Peers are
 * started for the test, Ben signs up with them, and Ada creates an account and joins the same
 * relay. Ben then takes the key package from her invitation, makes a group with her in it, and she
 * joins. The returned functions share that one group, and the senders give back the id that
 * `takeBack` needs.
 */
import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import type { Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { localOperator } from '../../dev/localOperator.ts';
import { startPeers } from '../../dev/startPeers.ts';
import { encryptFile } from '../../src/chatcore/common/thread/fileEncryption.ts';
import { InviteLink } from '../../src/vl_common/scheme/InviteLink.ts';
import { Person } from '../clients/Person.ts';
import { join, readInvitation } from './chatting.ts';
import { expect } from './people.ts';
import { createAccount, joinRelay } from './signUp.ts';

type Claims = { host?: string } & Record<string, unknown>;

/** Ben has no screen, and can send whatever a test needs, also what no app would. Ada has joined his chat. */
export async function befriend(ada: Page) {
  const peers = await startPeers({ mostFrames: Number.POSITIVE_INFINITY });
  const ben = await Person.signUp(localOperator(peers));
  // Registered before Ada signs up, so that a failure in any later step still cleans up. Ben
  // leaves while the relay is still running.
  onTestFinished(async () => {
    await ben.leaveCircle();
    await peers.close();
  });
  await createAccount(ada, 'Ada');
  await joinRelay(ada, peers.relayUrl);
  await expect(ada.getByRole('heading', { name: 'Chats' })).toBeVisible();
  const invitation = await readInvitation(ada);
  const link = InviteLink.read(invitation, new URL(invitation).origin);
  if (link?.type !== 'oneTime') throw new Error('There is no invitation');

  await ben.enterCircle(peers.relayUrl);
  const { account, groups } = ben.core;
  await account.profile.updateProfile({ name: 'Ben' });
  // Comes before the group is made: `members` names Ada by her public key alone, so her key
  // package has to be handed over here.
  await groups.inviteLinks.handleOneTimeInviteLink(link.keypackage, [link.relay], link.pubkey);
  const members = [link.pubkey];
  const admins = [account.currentPubKey, ...members];
  const group = await groups.createMLSGroup(
    { name: 'Ben', members, admins },
    async () => undefined,
  );
  if (!group) throw new Error('There is no key package');
  await join(ada, 'Ben');

  /** Returns the message's id. */
  async function send(type: 'text' | 'template', content: string): Promise<string> {
    // TypeScript does not carry the check of `group` into a hoisted function, hence the fallback.
    // A test gets `send` only after that check has passed.
    const message = { privateGroupId: group?.privateGroupId ?? '', type, content };
    const event = await groups.chat.getSendPrivateGroupMessageEvent(message);
    await groups.chat.sendPrivateGroupMessage(message, event);
    return event.id;
  }

  /** `claims` are details that the message gives besides the true ones, or in their place; `host` is another name of the server. */
  const sendFile =
    (type: '7' | '8') =>
    async (file: BlobPart, { host = '127.0.0.1', ...claims }: Claims = {}): Promise<string> => {
      const encrypted = bytesToHex(randomBytes(32));
      const encryptedNonce = bytesToHex(randomBytes(16));
      const locked = await encryptFile(new Blob([file]), encrypted, encryptedNonce);
      const { uploads } = ben.client.filesOf(ben.core);
      const link = await uploads.uploadFile(new File([locked], 'file'), 'image');
      const url = link.replace('127.0.0.1', host);
      // Claims come last and so win: a claimed `encrypted` replaces the key in the message, while
      // the uploaded file stays locked with the real one.
      const content = { url, encrypted, encryptedNonce, ...claims };
      return send('template', JSON.stringify({ type, content }));
    };

  return {
    pubkey: account.currentPubKey,
    send,
    sendPhoto: sendFile('7'),
    sendFilm: sendFile('8'),

    async takeBack(messageId: string): Promise<void> {
      await groups.chat.deleteMLSGroupMessages([messageId], group, true);
    },
  };
}

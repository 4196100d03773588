import type { Client } from '../../src/app/Client.ts';
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { currentUnixTimestampSeconds } from '../../src/nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../src/nostr/Event.ts';
import { generateNewKeychain } from '../../src/nostr/Keychain.ts';
import { KeySigner } from '../../src/nostr/signers/KeySigner.ts';
import { enterCircle } from '../enterCircle.ts';

/** Starts a chat with somebody who has written so many messages that are not sent yet. */
export async function meetFriend(
  client: Client,
  { account, circle, groups }: ChatCoreManager,
  count: number,
): Promise<GroupDBISAR> {
  const { nostr } = circle.needs;
  const signer = new KeySigner(await generateNewKeychain(nostr), nostr);
  const friend = await enterCircle(client, signer, circle.relay);
  const code = await friend.groups.keyPackages.createPermanentKeyPackage();
  await groups.inviteLinks.handleOneTimeInviteLink(code.encodedKeyPackage, [], code.pubkey);
  const chat = { name: 'Friend', members: [code.pubkey], admins: [account.currentPubKey] };
  const group = await groups.createMLSGroup(chat, async () => undefined);
  if (!group) throw new Error('There is no key package');
  await write(friend, group, count);
  await friend.circle.close();
  return group;
}

async function write(
  { circle, groups }: ChatCoreManager,
  { mlsGroupId = new Uint8Array(), privateGroupId }: GroupDBISAR,
  count: number,
): Promise<void> {
  while (!groups.groups.has(privateGroupId)) await new Promise((resolve) => setTimeout(resolve));
  await groups.joinGroup(privateGroupId);
  const frames: string[] = [];
  const start = currentUnixTimestampSeconds() - count;
  while (frames.length < count) {
    const i = frames.length;
    const draft = { kind: 9, content: textOf(i), createdAt: start + i };
    const inner = await Event.from(draft, circle.signer);
    const { event } = await circle.engine.createMessageForGroup(mlsGroupId, inner);
    frames.push(JSON.stringify(['EVENT', Event.toJson(event)]));
  }
  // A browser that is closed soon afterwards may lose what is in its `localStorage`.
  const writable = await (await unsentFile()).createWritable();
  await writable.write(JSON.stringify(frames));
  await writable.close();
}

/** Sends all messages of the friend at once. */
export async function sendUnsent(relay: string): Promise<void> {
  const unsent = await (await unsentFile()).getFile();
  const frames = JSON.parse(await unsent.text());
  const worker = new Worker(new URL('./friendWorker.ts', import.meta.url), { type: 'module' });
  worker.postMessage({ relay, frames });
}

async function unsentFile(): Promise<FileSystemFileHandle> {
  const folder = await navigator.storage.getDirectory();
  return folder.getFileHandle('unsent', { create: true });
}

/** Mostly short, now and then a long one. */
export function textOf(i: number): string {
  return `${i}${' and so on'.repeat(i % 10 ? i % 4 : 40)}`;
}

/*
 * Sends a text between two members over a relay, and between two other cores over the mesh, and
 * compares the durations. Each way is a promise that resolves when the receiver's call-back runs,
 * so a run covers the whole path and not just the sending. The call-back is set before the text is
 * sent, or a quick arrival could be missed.
 */
import type { Client } from '../src/app/Client.ts';
import { MessageType } from '../src/chatcore/chat/messages/MessageType.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';
import { Member } from './Member.ts';
import { ratio } from './timing.ts';

type Hear = () => void;

/** Measures the time from the send call on one phone to the screens of the other one. */
export async function nearby(client: Client, [relay = '']: string[]): Promise<string[]> {
  const [ann, bob] = [await Member.create(client, relay), await Member.create(client, relay)];
  const group = await ann.createGroup(2, bob);
  await bob.join(group);
  const overRelay = () =>
    new Promise<void>((resolve, reject) => {
      bob.onMessage = resolve;
      ann.say(group, 'Hello').catch(reject);
    });

  let hear: Hear = () => {};
  // The arrow function looks up `hear` when a message arrives. Passing `hear` itself would hand
  // over the empty function for good, and no run would end.
  const [cid, dee] = [await comeNear(client), await comeNear(client, () => hear())];
  const place = { receiver: dee.mesh?.currentPeerID ?? '' };
  const message = { type: MessageType.text, content: 'Hello' };
  const overAir = () =>
    new Promise<void>((resolve, reject) => {
      hear = resolve;
      const send = async () => {
        const event = await cid.mesh?.getSendMessageEvent(message, place);
        if (event) await cid.mesh?.sendMessage(message, place, event);
      };
      send().catch(reject);
    });
  // Lets other work go on between looks, until the sender knows at least one peer.
  while (!cid.mesh?.getPeers().length) await new Promise((resolve) => setTimeout(resolve));

  const times = await ratio(overAir, overRelay);
  await Promise.all([ann.leave(), bob.leave(), cid.circle.close(), dee.circle.close()]);
  return [`a private text to somebody nearby: ${times.toFixed(2)} times as long as over a relay`];
}

/**
 * Enters a circle without a relay address. One call-back is replaced and the client's others are
 * kept.
 */
async function comeNear({ callBacks, needs }: Client, hear: Hear = () => {}) {
  const signer = new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr);
  const contacts = { ...callBacks.contacts, privateChatMessageCallBack: hear };
  return enterCircle({ needs, callBacks: { ...callBacks, contacts } }, signer, '');
}

import type { Client } from '../src/app/Client.ts';
import { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import { Nip17 } from '../src/nostr/codecs/chats/Nip17.ts';
import { Nip1 } from '../src/nostr/codecs/notes/Nip1.ts';
import { Event } from '../src/nostr/Event.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { openRelay } from './openRelay.ts';
import { longestTask, ratio } from './timing.ts';

const GIFT_WRAPS = 2048;

/** How long it takes to enter a circle where so many private messages wait. */
export async function receiveGiftWraps({ needs, callBacks }: Client): Promise<string[]> {
  const { nostr } = needs;
  const keychain = await generateNewKeychain(nostr);
  const signer = new KeySigner(keychain, nostr);
  const profile = await Nip1.setMetadata({ profile: '{"name":"Ann"}' }, signer);
  const wrap = () => Nip17.encode(profile, { receiver: keychain.public }, signer, nostr);
  const wraps = await Promise.all(Array.from({ length: GIFT_WRAPS }, wrap));
  const frames = wraps.map((event) => JSON.stringify(['EVENT', '', Event.toJson(event)]));
  const openSocket = openRelay(wraps);

  const receive = async () => {
    let finish = () => {};
    const finished = new Promise<void>((resolve) => {
      finish = resolve;
    });
    const contacts = { ...callBacks.contacts, offlinePrivateMessageFinishCallBack: () => finish() };
    const stay = { relayConnectCallBack() {}, tenantInfoCallBack() {}, circleLostCallBack() {} };
    const core = await ChatCoreManager.initChatCoreWithConfig({
      needs: { ...needs, openSocket },
      callBacks: { ...callBacks, contacts, stay },
      signer,
      circleId: crypto.randomUUID(),
      circleRelayUrl: 'wss://relay',
      databaseKey: 'a1'.repeat(32),
    });
    await finished;
    await core.circle.close();
  };
  const bare = async () => {
    await nostr.readFrames(frames);
    await nostr.openGiftWraps(wraps, keychain.private);
  };
  const times = await ratio(receive, bare);
  const longest = await longestTask(receive);
  return [
    `receive 2,048 gift wraps: ${times.toFixed(2)} times checking and opening them in one worker`,
    `receive 2,048 gift wraps: longest main-thread task ${longest.toFixed(0)} ms`,
  ];
}

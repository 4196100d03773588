import type { Client } from '../src/app/Client.ts';
import { Nip17 } from '../src/nostr/codecs/chats/Nip17.ts';
import { Nip1 } from '../src/nostr/codecs/notes/Nip1.ts';
import { Event } from '../src/nostr/Event.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';
import { openRelay } from './openRelay.ts';
import { longestTask, ratio } from './timing.ts';

const GIFT_WRAPS = 2048;

/** How long it takes to enter a circle where so many private messages wait. */
export async function receiveGiftWraps(client: Client): Promise<string[]> {
  const { nostr } = client.needs;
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
    const contacts = { offlinePrivateMessageFinishCallBack: () => finish() };
    const core = await enterCircle(client, signer, { openSocket, contacts });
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

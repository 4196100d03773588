import type { Client } from '../src/app/Client.ts';
import { Nip17 } from '../src/nostr/codecs/chats/Nip17.ts';
import { Nip1 } from '../src/nostr/codecs/notes/Nip1.ts';
import { Event } from '../src/nostr/Event.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { withResolvers } from '../src/platform/threads/withResolvers.ts';
import { enterCircle } from './enterCircle.ts';
import { longestTask, middleOf, RUNS } from './timing.ts';

const GIFT_WRAPS = 2048;

/** Measures the way of gift wraps from the relay to the code that handles what is inside. */
export async function receiveGiftWraps(client: Client, [relay = '']: string[]): Promise<string[]> {
  const { nostr } = client.needs;
  const keychain = await generateNewKeychain(nostr);
  const signer = new KeySigner(keychain, nostr);
  const profile = await Nip1.setMetadata({ content: '{"name":"Ann"}' }, signer);
  const wrap = () => Nip17.encode(profile, { receiver: keychain.public }, signer, nostr);
  const wraps = await Promise.all(Array.from({ length: GIFT_WRAPS }, wrap));
  const frames = wraps.map((event) => JSON.stringify(['EVENT', '', Event.toJson(event)]));

  const { circle } = await enterCircle(client, signer, relay);
  await circle.connect.waitForRelayConnection({ relay });
  await Promise.all(wraps.map((event) => circle.connect.sendEvent(event, { toRelays: [relay] })));
  await circle.close();

  /** Returns how long that took, counted from when the circle was open. */
  const receive = async () => {
    const { promise: finished, resolve: finish } = withResolvers();
    const { callBacks, needs } = client;
    const contacts = { ...callBacks.contacts, offlinePrivateMessageFinishCallBack: () => finish() };
    const listening = { needs, callBacks: { ...callBacks, contacts } };
    const core = await enterCircle(listening, signer, relay);
    const start = performance.now();
    await finished;
    const time = performance.now() - start;
    await core.circle.close();
    return time;
  };
  const openBare = async () => {
    const start = performance.now();
    await nostr.readFrames(frames);
    await nostr.openGiftWraps(wraps, keychain.private);
    return performance.now() - start;
  };
  const ratios: number[] = [];
  while (ratios.length < RUNS) ratios.push((await receive()) / (await openBare()));
  const longest = await longestTask(receive);
  return [
    `receive 2,048 gift wraps: ${middleOf(ratios).toFixed(2)} times checking and opening them in one worker`,
    `no pause meanwhile longer than ${longest.toFixed(0)} ms`,
  ];
}

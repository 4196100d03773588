/*
 * Compares the app's handling of events with the bare cryptographic calls that the same number of
 * events needs. Both measurements start a worker for the bare calls, prepare their input before
 * the clock runs, and give `ratio` the app's way first and the bare way second. The result is a
 * factor and not a duration.
 */
import type { Host } from '../src/app/Host.ts';
import { Nip17 } from '../src/nostr/codecs/chats/Nip17.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { reach } from '../src/platform/threads/remote.ts';
import type { BareCalls } from './bareCallsWorker.ts';
import { ratio } from './timing.ts';

const EVENTS = 5000;
const GIFT_WRAPS = 500;
/** The number of events that the main thread takes in at once without a pause. */
const BATCH = 250;

export async function readEvents({ threads: { runOtherTask: nostr } }: Host): Promise<string[]> {
  const bare = startBareCalls();
  const frames = await bare.makeFrames(EVENTS);
  // An index that divides evenly by `BATCH` starts a batch, and the others add nothing. 5,000
  // frames give 20 batches, which start at 0, 250 and so on up to 4,750.
  const batches = frames.flatMap((_, index) =>
    index % BATCH ? [] : [frames.slice(index, index + BATCH)],
  );
  const times = await ratio(
    () => Promise.all(batches.map((batch) => nostr.readFrames(batch))),
    () => bare.verify(EVENTS),
  );
  return [`read and verify 5,000 events: ${times.toFixed(2)} times the bare signature checks`];
}

export async function openGiftWraps({ threads: { runOtherTask: nostr } }: Host): Promise<string[]> {
  const bare = startBareCalls();
  // The returned frames are not used here. The call comes before `bare.verify`, which is told no
  // more than a count.
  await bare.makeFrames(GIFT_WRAPS);
  const signer = new KeySigner(await generateNewKeychain(nostr), nostr);
  const receiver = signer.publicKey;
  // The signer writes to its own key, so that it can also open the wraps below.
  const message = await Nip17.encodeInnerEvent({ receiver, content: 'x'.repeat(200) }, signer);
  const wraps = await Promise.all(
    Array.from({ length: GIFT_WRAPS }, () => Nip17.encode(message, { receiver }, signer, nostr)),
  );
  const times = await ratio(
    () => Promise.all(wraps.map((wrap) => signer.openGiftWrap(wrap))),
    // Each gift wrap has two layers to decrypt, and a signature to verify.
    () => Promise.all([bare.multiply(2 * GIFT_WRAPS), bare.verify(GIFT_WRAPS)]),
  );
  return [`open 500 gift wraps: ${times.toFixed(2)} times the bare calls for keys and signatures`];
}

export function startBareCalls(): BareCalls {
  const worker = new Worker(new URL('./bareCallsWorker.ts', import.meta.url), { type: 'module' });
  return reach<BareCalls>(worker);
}

import type { Host } from '../src/app/Host.ts';
import { reach } from '../src/platform/remote.ts';
import type { BareSignatures } from './bareSignaturesWorker.ts';
import { ratio } from './timing.ts';

const BATCH = 250;

export async function readFrames({ nostr }: Host): Promise<string[]> {
  const worker = new Worker(new URL('./bareSignaturesWorker.ts', import.meta.url), {
    type: 'module',
  });
  const bare = reach<BareSignatures>(worker);
  const frames = await bare.makeFrames(5000);
  const batches = frames.flatMap((_, index) =>
    index % BATCH ? [] : [frames.slice(index, index + BATCH)],
  );
  const times = await ratio(
    () => Promise.all(batches.map((batch) => nostr.readFrames(batch))),
    () => bare.verifyAll(),
  );
  return [`read and verify 5,000 events: ${times.toFixed(2)} times the bare signature checks`];
}

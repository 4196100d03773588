/*
 * Has a worker sign 1,000 random ids, then compares the app's check of them with the bare
 * library's check of the same signatures.
 */
import type { Host } from '../src/app/Host.ts';
import { reach } from '../src/platform/remote.ts';
import type { BareSignatures } from './bareSignaturesWorker.ts';
import { ratio } from './timing.ts';

export async function checkSignatures(host: Host): Promise<string[]> {
  const worker = new Worker(new URL('./bareSignaturesWorker.ts', import.meta.url), {
    type: 'module',
  });
  const bare = reach<BareSignatures>(worker);
  const events = await bare.make(1000);
  // The app gets hex, while the worker checks the bytes that it kept.
  const times = await ratio(
    () => host.verifySignatures(events),
    () => bare.verifyAll(),
  );
  return [`check 1,000 signatures: ${times.toFixed(2)} times the bare library`];
}

import type { Operator } from '../common/config/Operator.ts';
import { isSameRelay } from './relayUrls.ts';

/** Whether the relay is one of the operator's public ones: who is there is no secret to the others. */
export function isPublicRelay(
  relayUrl: string,
  { endpoints, presetRelays }: Pick<Operator, 'endpoints' | 'presetRelays'>,
): boolean {
  const publicRelays = [endpoints.publicRelay.address, ...Object.values(presetRelays)];
  return publicRelays.some((relay) => isSameRelay(relay, relayUrl));
}

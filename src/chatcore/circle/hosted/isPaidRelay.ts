import type { Operator } from '../../common/config/Operator.ts';

/** Whether the relay belongs to the operator's service for hosted circles. */
export function isPaidRelay(
  relayUrl: string,
  { circleApiBaseUrl }: Pick<Operator, 'circleApiBaseUrl'>,
): boolean {
  if (!URL.canParse(relayUrl)) return false;
  return new URL(relayUrl).hostname === new URL(circleApiBaseUrl).hostname;
}

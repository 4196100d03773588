import type { Operator } from '../../common/config/Operator.ts';

/** Whether the relay belongs to the operator's service for hosted circles, if there is one. */
export function isPaidRelay(
  relayUrl: string,
  { circleApiBaseUrl }: Pick<Operator, 'circleApiBaseUrl'>,
): boolean {
  if (!circleApiBaseUrl || !URL.canParse(relayUrl)) return false;
  return new URL(relayUrl).hostname === new URL(circleApiBaseUrl).hostname;
}

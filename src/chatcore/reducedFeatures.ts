import type { Operator } from './common/config/Operator.ts';

type Mode = Pick<Operator, 'extendedFeatures'>;

const reducedKinds = [0, 443, 444, 445, 1059, 1443, 10051, 7, 9];

/** For events from relays as well as for what is inside them. */
export function isAcceptedEventKind(kind: number, { extendedFeatures }: Mode): boolean {
  return extendedFeatures !== undefined || reducedKinds.includes(kind);
}

/** What is asked for when somebody else's profile is loaded anew. */
export function userProfileKinds({ extendedFeatures }: Mode): number[] {
  return extendedFeatures ? [0, 10002, 10050, 30008] : [0];
}

export function myProfileKinds({ extendedFeatures }: Mode): number[] {
  return extendedFeatures
    ? [0, 3, 10000, 10002, 10005, 10009, 10050, 30000, 30001, 30003, 30008]
    : [0, 3];
}

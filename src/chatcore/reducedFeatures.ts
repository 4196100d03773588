/** This core always runs with reduced features: no channels, moments, badges and zaps, and the events of none of them. */
const acceptedKinds = [0, 443, 444, 445, 1059, 10051, 7, 9];

/** For events from relays as well as for what is inside them. */
export function isAcceptedEventKind(kind: number): boolean {
  return acceptedKinds.includes(kind);
}

/** What is asked for when a profile is loaded anew. */
export const userProfileKinds = [0];
export const myProfileKinds = [0, 3];

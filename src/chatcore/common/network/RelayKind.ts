/** What a relay is wanted for. One relay may have several roles. */
export const RelayKind = {
  general: 'general',
  /** Where the user's own events are found. */
  outbox: 'outbox',
  /** Where others leave events for the user. */
  inbox: 'inbox',
  dm: 'dm',
  relayGroup: 'relayGroup',
  /** Where the user has opened a public channel. */
  channel: 'channel',
  secretChat: 'secretChat',
  nwc: 'nwc',
  remoteSigner: 'remoteSigner',
  circleRelay: 'circleRelay',
  notification: 'notification',
  /** For a single errand: given up when the relay does not answer. */
  temp: 'temp',
} as const;

export type RelayKind = (typeof RelayKind)[keyof typeof RelayKind];

/** Where events for the user arrive. */
export const receivingRelays: RelayKind[] = [
  RelayKind.inbox,
  RelayKind.dm,
  RelayKind.general,
  RelayKind.circleRelay,
];

/** Where the user's events go, unless the caller names other relays. */
export const publicRelays: RelayKind[] = [
  RelayKind.general,
  RelayKind.outbox,
  RelayKind.circleRelay,
];

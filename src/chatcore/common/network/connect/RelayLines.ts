/** The open ways to relays. */
export interface RelayLines {
  isOpen(relay: string): boolean;
  /** Not one that is called for a single errand: anybody may have named it. */
  mayKnowUser(relay: string): boolean;
  /** Answers whether it was sent: only an open relay gets something. */
  send(relay: string, frame: string): boolean;
}

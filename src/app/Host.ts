import type { Signed } from '../nostr/verifySignatures.ts';
import type { OpenDatabase } from '../platform/OpenDatabase.ts';

/** What one client gets from the device it runs on. */
export interface Host {
  /** Opens or creates; `schema` holds CREATE … IF NOT EXISTS statements. Throws WrongKeyError, InUseError. */
  openDatabase(name: string, keyHex: string, schema: string[]): Promise<OpenDatabase>;
  verifySignatures(events: Signed[]): Promise<boolean[]>;
  /** The one way to a relay. */
  openSocket(url: string): WebSocket;
}

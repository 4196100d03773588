import type { NostrTasks } from '../nostr/NostrTasks.ts';
import type { HttpUpload } from '../platform/Connections.ts';
import type { MeshRadio } from '../platform/MeshRadio.ts';
import type { Table } from '../platform/SqlStore.ts';
import type { Operator } from './common/config/Operator.ts';
import type { CircleStorage } from './common/database/CircleStorage.ts';

/** What the core gets from outside. The app answers from workers, a test from its own thread. */
export interface CoreNeeds {
  readonly nostr: NostrTasks;
  readonly operator: Operator;
  /** Reaches people nearby, without a network. Many devices have none. */
  readonly openRadio?: (() => Promise<MeshRadio>) | undefined;
  /** Other addresses of relays, for `openSocket`. The map outlives a stay in a circle. */
  readonly hostAliases: Map<string, string>;
  /** The one way to a relay: a socket that is about to open. It takes a while, or fails, where Tor is asked for. */
  openSocket(url: string): Promise<WebSocket>;
  /** The one way to everything that is asked for over HTTP. */
  httpFetch(url: string, request?: RequestInit): Promise<Response>;
  httpUpload(url: string, upload: HttpUpload): Promise<Response>;
  /** Opens or creates, and adds what is missing. Throws WrongKeyError, InUseError. */
  openStorage(name: string, keyHex: string, tables: Table[]): Promise<CircleStorage>;
}

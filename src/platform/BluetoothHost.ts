/** Where phones of one kind meet: others find the service, write to its one characteristic, and follow it. */
export interface BluetoothMeetingPlace {
  readonly service: string;
  readonly characteristic: string;
}

/** Another phone that this one is connected to. */
export interface BluetoothConnection {
  /** In bytes. Longer ones need an answer from the other phone, which then takes them in pieces. */
  readonly longestWrite: number;
  write(bytes: Uint8Array<ArrayBuffer>, isAnswered: boolean): Promise<void>;
  /** Resolves when the phone is out of reach, or `close` was called. */
  readonly isOver: Promise<void>;
  close(): void;
}

/** A phone that shows itself. */
export interface FoundPhone {
  readonly name: string;
  readonly services: readonly string[];
  /** Asks for writes of 512 bytes. Fails where the other one has no such place. */
  connect(
    place: BluetoothMeetingPlace,
    onMessage: (bytes: Uint8Array) => void,
  ): Promise<BluetoothConnection>;
}

/** What the phones do that have connected to this one. */
export interface BluetoothVisitors {
  onVisit(peerId: string): void;
  onLeave(peerId: string): void;
  onMessage(peerId: string, bytes: Uint8Array): void;
}

/** The Bluetooth of a phone, through the shell in which the app runs there. A browser has none of it. */
export interface BluetoothHost {
  /**
   * Asks the user to allow Bluetooth, if it is not allowed yet. Tells whether it is on and allowed, at once and after
   * each change. Returns the function that ends it.
   */
  followState(listener: (isUsable: boolean) => void): () => void;
  /** Others find this phone under `name`. */
  show(name: string, place: BluetoothMeetingPlace, visitors: BluetoothVisitors): Promise<void>;
  hide(): Promise<void>;
  /** Sends bytes to all phones that have connected to this one. Returns the ids of those that have got every byte. */
  tellVisitors(bytes: Uint8Array<ArrayBuffer>): Promise<readonly string[]>;
  /** Reports each phone again and again while it is near. */
  startScan(report: (found: FoundPhone) => void): Promise<void>;
  stopScan(): Promise<void>;
}

/** Carries bytes between phones that are near each other, without any server. */
export interface MeshRadio {
  /** Whom `send` reaches now. */
  readonly near: ReadonlySet<string>;
  /** The radio works now, or does not any more. */
  onChange?: (isOn: boolean) => void;
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  /** Another phone has come near, and can be reached. */
  onPeer?: (peerId: string) => void;
  /**
   * `peerId` is the name under which others see this phone: eight characters. Until `stop` the radio comes back by itself,
   * whatever is in its way.
   */
  start(peerId: string): void;
  /** Answers whether somebody has taken the bytes, or whether this phone has, where one is named. */
  send(bytes: Uint8Array<ArrayBuffer>, peerId?: string): Promise<boolean>;
  stop(): void;
}

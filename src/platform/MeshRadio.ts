/** Carries bytes between phones that are near each other, without any server. */
export interface MeshRadio {
  /** The phones that `send` reaches now. */
  readonly near: ReadonlySet<string>;
  /** The radio works now, or does not any more. */
  onChange?: (isOn: boolean) => void;
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  /** Another phone has come near, and can be reached. */
  onPeer?: (peerId: string) => void;
  /**
   * `peerId` is the name under which others see this phone: eight characters. Until `stop`, the radio starts again by
   * itself after every interruption.
   */
  start(peerId: string): void;
  /** Returns whether any phone has taken the bytes, or, with `peerId`, whether that one has. */
  send(bytes: Uint8Array<ArrayBuffer>, peerId?: string): Promise<boolean>;
  stop(): void;
}

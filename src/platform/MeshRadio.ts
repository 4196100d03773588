/** Carries bytes between phones that are near each other, without any server. */
export interface MeshRadio {
  /** Whom `send` reaches now. */
  readonly near: ReadonlySet<string>;
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  /** Another phone has come near, and can be reached. */
  onPeer?: (peerId: string) => void;
  /** `peerId` is the name under which others see this phone: eight characters. */
  start(peerId: string): Promise<void>;
  /** False when nothing took the bytes. */
  send(bytes: Uint8Array<ArrayBuffer>): Promise<boolean>;
  stop(): Promise<void>;
}

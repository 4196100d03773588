import type { MeshRadio } from '../MeshRadio.ts';

const ID_LENGTH = 8;

/** Browsers cannot be found over Bluetooth: a hub passes the bytes on instead, for trying the mesh out. */
export class HubRadio implements MeshRadio {
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  onPeer?: (peerId: string) => void;
  readonly near = new Set<string>();
  private socket: WebSocket | undefined;

  constructor(
    private readonly hubUrl: string,
    private readonly openSocket: (url: string) => Promise<WebSocket>,
  ) {}

  async start(peerId: string): Promise<void> {
    const socket = await this.openSocket(`${this.hubUrl}?id=${encodeURIComponent(peerId)}`);
    this.socket = socket;
    socket.binaryType = 'arraybuffer';
    socket.onmessage = ({ data }) => this.receive(data);
    await new Promise<void>((resolve, reject) => {
      socket.onopen = () => resolve();
      socket.onclose = () => reject(new Error('The mesh hub does not answer'));
    });
  }

  async send(bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
    const { socket } = this;
    if (!socket || socket.readyState !== socket.OPEN || !this.near.size) return false;
    socket.send(bytes);
    return true;
  }

  async stop(): Promise<void> {
    this.socket?.close();
    this.socket = undefined;
    this.near.clear();
  }

  private receive(data: string | ArrayBuffer): void {
    if (typeof data === 'string') {
      const { found, lost } = JSON.parse(data);
      this.near.delete(lost);
      if (!found) return;
      this.near.add(found);
      this.onPeer?.(found);
      return;
    }
    const sender = new TextDecoder().decode(data.slice(0, ID_LENGTH));
    this.onMessage?.(sender, new Uint8Array(data, ID_LENGTH));
  }
}

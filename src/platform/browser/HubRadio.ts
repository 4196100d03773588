import type { MeshRadio } from '../MeshRadio.ts';

const ID_LENGTH = 8;
/** How long to wait before a lost hub is called again, in milliseconds. */
const PAUSE = 1000;

/** Browsers cannot be found over Bluetooth: a hub passes the bytes on instead, for trying the mesh out. */
export class HubRadio implements MeshRadio {
  readonly near = new Set<string>();
  onChange?: (isOn: boolean) => void;
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  onPeer?: (peerId: string) => void;
  private socket: WebSocket | undefined;
  private nextCall: ReturnType<typeof setTimeout> | undefined;
  private isStopped = false;

  constructor(
    private readonly hubUrl: string,
    private readonly openSocket: (url: string) => Promise<WebSocket>,
  ) {}

  start(peerId: string): void {
    this.connect(peerId).catch(() => this.lose(peerId));
  }

  async send(bytes: Uint8Array<ArrayBuffer>, peerId?: string): Promise<boolean> {
    const { near, socket } = this;
    const isReached = peerId === undefined ? near.size > 0 : near.has(peerId);
    if (!isReached || !socket || socket.readyState !== socket.OPEN) return false;
    socket.send(bytes);
    return true;
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.nextCall);
    this.near.clear();
    this.socket?.close();
  }

  private async connect(peerId: string): Promise<void> {
    const socket = await this.openSocket(`${this.hubUrl}?id=${encodeURIComponent(peerId)}`);
    if (this.isStopped) return socket.close();
    this.socket = socket;
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => this.onChange?.(true);
    socket.onmessage = ({ data }) => this.receive(data);
    socket.onclose = () => this.lose(peerId);
  }

  private lose(peerId: string): void {
    if (this.isStopped) return;
    this.near.clear();
    this.onChange?.(false);
    this.nextCall = setTimeout(() => this.start(peerId), PAUSE);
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

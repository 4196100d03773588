import type {
  BluetoothConnection,
  BluetoothHost,
  FoundPhone,
} from '../../platform/BluetoothHost.ts';
import type { MeshRadio } from '../../platform/MeshRadio.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';

/** Where the phones of this mesh meet. It is the same on all of them. */
const MESH = {
  service: 'F47B5E2D-4A9E-4C5A-9B3F-8E1D2C3A4B5C',
  characteristic: 'A1B2C3D4-E5F6-4A5B-8C9D-0E1F2A3B4C5D',
};
const ID_LENGTH = 8;

/** A connection to another phone, which takes one write at a time. */
interface Link {
  connection: BluetoothConnection;
  inTurn: ReturnType<typeof oneAfterTheOther>;
}

/**
 * Phones that find each other over Bluetooth. Each shows itself and looks for others, so two are often connected twice: then
 * a packet takes one of the two ways.
 */
export class BluetoothMeshService implements MeshRadio {
  onChange?: (isOn: boolean) => void;
  onMessage?: (peerId: string, bytes: Uint8Array) => void;
  onPeer?: (peerId: string) => void;
  private readonly visitors = new Set<string>();
  private readonly links = new Map<string, Link>();
  /** Phones that are being connected. They are reported often, and must not be called twice at once. */
  private readonly called = new Set<string>();
  private isOn = false;
  private stopFollowing = () => {};

  constructor(private readonly host: BluetoothHost) {}

  get near(): ReadonlySet<string> {
    return new Set([...this.visitors, ...this.links.keys()]);
  }

  start(peerId: string): void {
    this.stopFollowing = this.host.followState((isUsable) => {
      if (isUsable === this.isOn) return this.onChange?.(isUsable);
      if (isUsable) this.turnOn(peerId);
      else this.turnOff();
      this.onChange?.(isUsable);
    });
  }

  async send(bytes: Uint8Array<ArrayBuffer>, peerId?: string): Promise<boolean> {
    const told = this.visitors.size ? await this.host.tellVisitors(bytes).catch(() => []) : [];
    const reached = new Set(told);
    const others = [...this.links].filter(([id]) => !reached.has(id));
    await Promise.all(
      others.map(async ([id, link]) => {
        if (await this.write(link, bytes)) reached.add(id);
      }),
    );
    return peerId === undefined ? reached.size > 0 : reached.has(peerId);
  }

  stop(): void {
    this.stopFollowing();
    if (this.isOn) this.turnOff();
  }

  /** Shows this phone, and looks for others. When one of the two fails, the other still works. */
  private turnOn(peerId: string): void {
    const { host } = this;
    this.isOn = true;
    host
      .show(peerId, MESH, {
        onVisit: (id) => this.meet(id, () => this.visitors.add(id)),
        onLeave: (id) => this.visitors.delete(id),
        onMessage: (id, bytes) => this.onMessage?.(id, bytes),
      })
      .catch((error) => console.error('Nobody can find this phone:', error));
    host
      .startScan((found) => {
        if (isOfMesh(found) && found.name !== peerId) void this.call(found);
      })
      .catch((error) => console.error('This phone can find nobody:', error));
  }

  private turnOff(): void {
    const { host, links, visitors } = this;
    this.isOn = false;
    for (const { connection } of links.values()) connection.close();
    links.clear();
    visitors.clear();
    Promise.all([host.stopScan(), host.hide()]).catch(() => {}); // without Bluetooth both have ended already
  }

  /** Connects to a phone. When this fails, it is tried again with the next report. */
  private async call(found: FoundPhone): Promise<void> {
    const { called, links } = this;
    const { name: id } = found;
    if (links.has(id) || called.has(id)) return;
    called.add(id);
    try {
      const connection = await found.connect(MESH, (bytes) => this.onMessage?.(id, bytes));
      if (!this.isOn) return connection.close();
      const link = { connection, inTurn: oneAfterTheOther() };
      this.meet(id, () => links.set(id, link));
      void connection.isOver.then(() => {
        if (links.get(id) === link) links.delete(id);
      });
    } catch {
      // The device has gone again, or is no phone of this mesh.
    } finally {
      called.delete(id);
    }
  }

  private meet(peerId: string, add: () => void): void {
    const isKnown = this.near.has(peerId);
    add();
    if (!isKnown) this.onPeer?.(peerId);
  }

  private async write(
    { connection, inTurn }: Link,
    bytes: Uint8Array<ArrayBuffer>,
  ): Promise<boolean> {
    const isAnswered = bytes.length > connection.longestWrite;
    return inTurn(() => connection.write(bytes, isAnswered)).then(
      () => true,
      () => false,
    );
  }
}

function isOfMesh({ name, services }: FoundPhone): boolean {
  const hasService = services.some((service) => service.toUpperCase() === MESH.service);
  return hasService && name.length === ID_LENGTH;
}

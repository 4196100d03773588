import type {
  BluetoothConnection,
  BluetoothHost,
  BluetoothMeetingPlace,
  BluetoothVisitors,
  FoundPhone,
} from '../../src/platform/BluetoothHost.ts';

/** In milliseconds. */
const SCAN_EVERY = 10;

interface Visit {
  from: MadeUpBluetooth;
  to: MadeUpBluetooth;
  hear(bytes: Uint8Array): void;
  end(): void;
}

/** A phone's Bluetooth. It reaches all others in `air` that are on and near. */
export class MadeUpBluetooth implements BluetoothHost {
  /** Of the bytes that this phone takes at once. */
  longestWrite = 509;
  /** Of each write to another phone. */
  readonly written: { length: number; isAnswered: boolean }[] = [];
  private name = '';
  private place: BluetoothMeetingPlace | undefined;
  private visitors: BluetoothVisitors | undefined;
  private listener: ((isUsable: boolean) => void) | undefined;
  private scan: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly air: { phones: Set<MadeUpBluetooth>; visits: Set<Visit> },
    private isUsable = true,
  ) {
    air.phones.add(this);
  }

  /** The user turns it on or off, or allows and forbids it. */
  set(isUsable: boolean): void {
    this.isUsable = isUsable;
    if (!isUsable) this.endVisits();
    this.listener?.(isUsable);
  }

  goAway(): void {
    this.air.phones.delete(this);
    this.endVisits();
  }

  comeBack(): void {
    this.air.phones.add(this);
  }

  followState(listener: (isUsable: boolean) => void): () => void {
    this.listener = listener;
    listener(this.isUsable);
    return () => {
      this.listener = undefined;
    };
  }

  async show(name: string, place: BluetoothMeetingPlace, visitors: BluetoothVisitors) {
    this.name = name;
    this.place = place;
    this.visitors = visitors;
  }

  async hide(): Promise<void> {
    this.place = undefined;
    this.visitors = undefined;
  }

  async tellVisitors(bytes: Uint8Array<ArrayBuffer>): Promise<string[]> {
    const visits = [...this.air.visits].filter(
      ({ from, to }) => to === this && bytes.length <= from.longestWrite,
    );
    for (const { hear } of visits) hear(bytes);
    return visits.map(({ from }) => from.name);
  }

  async startScan(report: (found: FoundPhone) => void): Promise<void> {
    this.scan = setInterval(() => {
      if (!this.air.phones.has(this)) return;
      for (const phone of this.air.phones)
        if (phone.isUsable && phone !== this) report(phone.showTo(this));
    }, SCAN_EVERY);
  }

  async stopScan(): Promise<void> {
    clearInterval(this.scan);
  }

  private showTo(other: MadeUpBluetooth): FoundPhone {
    const services = this.place ? [this.place.service.toLowerCase()] : [];
    const connect = async (_: unknown, hear: (bytes: Uint8Array) => void) =>
      other.visit(this, hear);
    return { name: this.name, services, connect };
  }

  private visit(to: MadeUpBluetooth, hear: (bytes: Uint8Array) => void): BluetoothConnection {
    const { visits } = this.air;
    const isVisiting = [...visits].some((visit) => visit.from === this && visit.to === to);
    if (!to.visitors || isVisiting) throw new Error('The other phone refuses');
    let end = () => {};
    const isOver = new Promise<void>((resolve) => {
      end = () => {
        if (visits.delete(visit)) to.visitors?.onLeave(this.name);
        resolve();
      };
    });
    const visit: Visit = { from: this, to, hear, end };
    visits.add(visit);
    to.visitors.onVisit(this.name);
    const { longestWrite } = to;
    const write = async (bytes: Uint8Array<ArrayBuffer>, isAnswered: boolean) => {
      this.written.push({ length: bytes.length, isAnswered });
      if (!visits.has(visit)) throw new Error('The other phone has gone');
      if (isAnswered || bytes.length <= longestWrite) to.visitors?.onMessage(this.name, bytes);
    };
    return { longestWrite, write, isOver, close: end };
  }

  private endVisits(): void {
    for (const { from, to, end } of [...this.air.visits]) if (from === this || to === this) end();
  }
}

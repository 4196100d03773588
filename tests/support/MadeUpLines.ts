import type { CallLine, LineListener, OpenLine } from '../../src/platform/CallLine.ts';

/** Lines between clients in one process. Two connect when they have met and each knows the other's address. */
export class MadeUpLines {
  /** Whose camera and microphone are on. */
  readonly open = new Set<MadeUpLine>();

  /** No network lets this device through to others. */
  areApart = false;

  /** For the device of one person. */
  readonly openLine: OpenLine = async (_media, _servers, listener) => {
    const line = new MadeUpLine(this.open, listener);
    if (this.areApart) line.addCandidate = async () => {};
    return line;
  };

  /** The network does something to all of them. */
  tell(state: 'connected' | 'interrupted' | 'lost'): void {
    for (const { listener } of this.open) listener.stateChanged(state);
  }
}

class MadeUpLine implements CallLine {
  readonly ownStream = {} as MediaStream;
  readonly hasSeveralCameras = true;
  private readonly id = crypto.randomUUID();
  private other = '';

  constructor(
    private readonly open: Set<MadeUpLine>,
    readonly listener: LineListener,
  ) {
    open.add(this);
  }

  async describe(): Promise<string> {
    setTimeout(() => this.listener.candidateFound({ candidate: this.id }));
    return this.id;
  }

  async meet(description: string): Promise<void> {
    this.other = description;
  }

  async addCandidate({ candidate }: RTCIceCandidateInit): Promise<void> {
    if (!this.other) throw new Error('The remote description was null');
    if (candidate === this.other) this.listener.stateChanged('connected');
  }

  setMicrophone(): void {}
  async setCamera(): Promise<void> {}
  async switchCamera(): Promise<void> {}

  close(): void {
    this.open.delete(this);
  }
}

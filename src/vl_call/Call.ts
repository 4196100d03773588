import type { CallSignal } from '../chatcore/chat/calls/CallSignal.ts';
import { asText } from '../nostr/checked.ts';
import type { SignalingState } from '../nostr/codecs/chats/Nip100.ts';
import { failureOf } from '../nostr/failureOf.ts';
import type { OKEvent } from '../nostr/OKEvent.ts';
import type { CallLine, CallMedia, LineListener } from '../platform/CallLine.ts';
import { Failure } from '../platform/Failure.ts';
import { inTime } from '../platform/threads/inTime.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { type CallEvent, type CallState, callRules } from './callRules.ts';

/** In milliseconds: how long a call rings at most, and how long two devices look for a way to each other. */
const PATIENCE = 30_000;
/** In milliseconds. A relay that has not answered by then counts as silent. */
const LONGEST_SENDING = 10_000;

export interface CallNeeds {
  /** The other one's key. */
  peer: string;
  /** The chat of the two, which carries their signals. */
  privateGroupId: string;
  media: CallMedia;
  openLine(listener: LineListener): Promise<CallLine>;
  send(type: SignalingState, body: object): Promise<OKEvent>;
  /** Called as soon as the two hear each other. */
  connected(): void;
  /** Removes the call's line from the chat. */
  forget(): void;
}

/** One call, from the first tap or ring to its end. Then nothing of it is left: no timer, no camera, no connection. */
export class Call {
  readonly state: ValueNotifier<CallState>;
  /** The other one's sound and picture. */
  readonly stream = new ValueNotifier<MediaStream | undefined>(undefined);
  /** What the user's camera sees: there is none while it rings here. */
  readonly ownStream = new ValueNotifier<MediaStream | undefined>(undefined);
  readonly isMicrophoneOn = new ValueNotifier(true);
  readonly isCameraOn: ValueNotifier<boolean>;
  readonly hasSeveralCameras = new ValueNotifier(false);
  /** Whether anything comes from the other one. It turns false before the call is `reconnecting`. */
  readonly isFlowing = new ValueNotifier(true);
  /** Why the two can't talk although both wanted to. */
  obstacle: Failure | undefined;
  private line: Promise<CallLine> | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private connectedAt: number | undefined;
  private endedAt: number | undefined;
  private met: (line: CallLine) => void = () => {};
  /** Resolves when the other device has described its side. Candidates that come earlier wait for it. */
  private readonly meeting = new Promise<CallLine>((resolve) => {
    this.met = resolve;
  });

  /** A call with an `offer` rings here. One without rings on the other device after `start`. */
  constructor(
    readonly id: string,
    readonly needs: CallNeeds,
    private readonly offer?: string,
  ) {
    this.state = new ValueNotifier<CallState>(offer === undefined ? 'initiating' : 'ringing');
    this.isCameraOn = new ValueNotifier(needs.media === 'video');
    this.startTimer();
  }

  /** Whether the other one has called. */
  get isIncoming(): boolean {
    return this.offer !== undefined;
  }

  get isOver(): boolean {
    return this.state.value === 'ended';
  }

  /** Whether the other one has yet to answer. */
  private get isOffered(): boolean {
    return ['offering', 'calling'].includes(this.state.value);
  }

  /** In milliseconds since the two have first heard each other, through interruptions. It stands still at the end. */
  get duration(): number {
    return this.connectedAt ? (this.endedAt ?? performance.now()) - this.connectedAt : 0;
  }

  /** Returns whether this call counts when both have called at once: it has the smaller id, and was offered already. */
  outranks(id: string): boolean {
    return this.isOffered && this.id < id;
  }

  /** Fails when the call cannot begin. */
  start(): Promise<void> {
    return this.orEnd(async () => {
      const { media, privateGroupId } = this.needs;
      const sdp = await (await this.openLine()).describe();
      if (!this.happen('offer')) return;
      await this.send('offer', { sdp, type: 'offer', media, privateGroupId });
      this.happen('offered');
    });
  }

  /** Fails when there is no camera or microphone for it. Then the call is over. */
  async accept(): Promise<void> {
    const { offer } = this;
    if (offer === undefined || !this.happen('accept')) return;
    await this.orEnd(async () => {
      const line = await this.openLine();
      await line.meet(offer);
      this.met(line);
      await this.send('answer', { sdp: await line.describe(), type: 'answer' });
    });
  }

  /** Ends the call at once, also when the other device can't be told. While it rings here, declines it. */
  hangUp(): void {
    this.happen('hangUp');
  }

  async setMicrophone(isOn: boolean): Promise<void> {
    this.isMicrophoneOn.value = isOn;
    (await this.line)?.setMicrophone(isOn);
  }

  /** Fails when another app has taken the camera meanwhile. */
  async setCamera(isOn: boolean): Promise<void> {
    this.isCameraOn.value = isOn;
    await this.orCameraOff((line) => line.setCamera(isOn));
  }

  /** Changes to the device's next camera. A camera that is off stays off. */
  async switchCamera(): Promise<void> {
    await this.orCameraOff((line) => line.switchCamera());
  }

  /** Handles a signal from the other device. */
  async receive({ body, state }: CallSignal): Promise<void> {
    if (state === 'disconnect') this.hearOfEnd(body.reason === 'error');
    if (state === 'candidate') await (await this.meeting).addCandidate(body);
    if (state !== 'answer' || !this.happen('answer')) return;
    await this.orEnd(async () => {
      const line = await this.openLine();
      await line.meet(asText(body.sdp));
      this.met(line);
    });
  }

  /** Returns whether the event changes anything: `callRules` says what. */
  happen(event: CallEvent): boolean {
    const next = callRules[this.state.value][event];
    if (!next) return false;
    const isOver = typeof next === 'object';
    if (isOver) this.endedAt = performance.now();
    if (this.state.value === 'connecting' && (event === 'lost' || event === 'timeout'))
      this.obstacle = new Failure('NoWayError', 'No network lets the call through');
    if (next === 'connected' && !this.connectedAt) {
      this.connectedAt = performance.now();
      this.needs.connected();
    }
    this.state.value = isOver ? 'ended' : next;
    this.startTimer();
    if (isOver) this.line?.then((line) => line.close()).catch(() => {}); // there may be no camera
    const { media } = this.needs;
    const duration = Math.round(this.duration) || undefined;
    if (isOver && next.tell)
      this.needs.send('disconnect', { reason: next.tell, media, duration }).catch(() => {});
    return true;
  }

  private hearOfEnd(hasFailed: boolean): void {
    if (hasFailed && this.isOffered) {
      const name = this.needs.media === 'video' ? 'NoVideoThereError' : 'NoSoundThereError';
      this.obstacle = new Failure(name, 'The other device has answered, and could not begin');
    }
    // Of two devices that look for each other, one gives up first.
    const isGivenUp = hasFailed && this.state.value === 'connecting';
    this.happen(isGivenUp ? 'lost' : 'disconnect');
  }

  private startTimer(): void {
    clearTimeout(this.timer);
    if (callRules[this.state.value].timeout)
      this.timer = setTimeout(() => this.happen('timeout'), PATIENCE);
  }

  private openLine(): Promise<CallLine> {
    this.line ??= this.needs
      .openLine({
        candidateFound: (candidate) => void this.send('candidate', candidate).catch(() => {}),
        streamCame: (stream) => {
          this.stream.value = stream;
        },
        flowChanged: (isFlowing) => {
          this.isFlowing.value = isFlowing;
        },
        stateChanged: (state) => this.happen(state),
      })
      .then((line) => {
        this.ownStream.value = line.ownStream;
        this.hasSeveralCameras.value = line.hasSeveralCameras;
        return line;
      });
    return this.line;
  }

  private async send(type: SignalingState, body: object): Promise<void> {
    if (this.isOver) return;
    const answer = await inTime(this.needs.send(type, body), LONGEST_SENDING);
    if (answer?.isRefusal) throw failureOf(answer);
    if (!answer?.status) throw new Failure('SilentRelayError', answer?.message ?? 'No answer');
  }

  private async orCameraOff(change: (line: CallLine) => Promise<void>): Promise<void> {
    try {
      const line = await this.line;
      if (line) await change(line);
    } catch (error) {
      this.isCameraOn.value = false;
      throw error;
    }
  }

  /** Ends the call when `work` fails. Failures after the end of the call are ignored. */
  private async orEnd(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (this.happen('failed')) throw error;
    }
  }
}

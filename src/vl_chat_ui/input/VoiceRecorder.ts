import { Failure } from '../../platform/Failure.ts';
import { LONGEST_VOICE, type Recording } from '../../platform/RecordVoice.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** In seconds. What is shorter is dropped, since people have only touched the button. */
const SHORTEST_VOICE = 1;
/** In milliseconds. By then a microphone that works has given some sound. */
const LONGEST_SILENCE = 1000;
/** In pixels above the place where the finger went down. Between the two values nothing changes. */
const CANCELS_ABOVE = 30;
const GOES_ON_BELOW = 10;

/** A recorded voice. Its length is known before its file is written. */
export interface SpokenVoice {
  readonly seconds: number;
  readonly file: Promise<Blob>;
}

export type VoiceState =
  | { readonly step: 'idle' }
  /** Waits for the microphone: the browser may ask people for it. */
  | { readonly step: 'opening' }
  | {
      readonly step: 'recording';
      readonly recording: Recording;
      readonly isCancelling: boolean;
      /** People have read that the microphone gives nothing. */
      readonly isSilent: boolean;
    }
  /** Waits until people send or delete it. */
  | { readonly step: 'kept'; readonly voice: SpokenVoice };

export interface VoiceNeeds {
  /** Makes the next recording begin sooner. */
  prepare: () => void;
  record: () => Promise<Recording>;
  /** Rejects if the voice could not be stored: then the recorder keeps it. */
  send: (voice: SpokenVoice) => Promise<void>;
  /** Stores a voice that waits to be sent, so that it is there after a restart. */
  keepDraft: (voice: SpokenVoice) => Promise<void>;
  /** Deletes the stored voice. */
  forgetDraft: () => void;
  tellTooShort: () => void;
  showFailure: (error: unknown) => void;
}

const IDLE: VoiceState = { step: 'idle' };

/** Records while a finger holds the button, then sends the voice, keeps it or drops it. Only people delete a kept one. */
export class VoiceRecorder {
  readonly state = new ValueNotifier<VoiceState>(IDLE);
  /** How many voices are just being stored, to be sent or to wait. */
  readonly unstored = new ValueNotifier(0);
  private readonly inTurn = oneAfterTheOther();
  /** Voices that could not be stored while people did something else with the button. The oldest come first. */
  private readonly unsent: SpokenVoice[] = [];

  constructor(private readonly needs: VoiceNeeds) {}

  prepare(): void {
    this.needs.prepare();
  }

  /** Begins to record. Does nothing while another voice waits to be sent. */
  async press(): Promise<void> {
    if (this.state.value.step !== 'idle') return;
    const waiting: VoiceState = { step: 'opening' };
    const isWanted = () => this.state.value === waiting;
    const opening = this.open(isWanted); // first, since drawing the new state takes time
    this.state.value = waiting;
    try {
      const recording = await opening;
      if (!recording) return;
      if (isWanted()) this.follow(recording);
      else recording.cancel();
    } catch (error) {
      if (isWanted()) this.cancel();
      this.needs.showFailure(error);
    }
  }

  /** `distance` is how far the finger is above the place where it went down. */
  move(distance: number): void {
    const { value: state } = this.state;
    if (state.step !== 'recording') return;
    const isCancelling = distance > (state.isCancelling ? GOES_ON_BELOW : CANCELS_ABOVE);
    if (isCancelling !== state.isCancelling) this.state.value = { ...state, isCancelling };
  }

  /** The user has lifted the finger: the voice is sent, or dropped if the finger had moved up. */
  release(): void {
    const { step } = this.state.value;
    if (step === 'recording' && !this.isCancelling) this.finish(this.send);
    else this.cancel();
  }

  /** Ends a recording that nobody wants. */
  cancel(): void {
    const { value: state } = this.state;
    if (state.step === 'kept') return;
    this.state.value = IDLE;
    if (state.step === 'recording') state.recording.cancel();
    this.keepNext();
  }

  /** Something else than the user has ended the recording, like a call: the voice is kept, not sent. */
  interrupt(): void {
    const { step } = this.state.value;
    if (step === 'recording') this.finish(this.keep);
    else this.cancel();
  }

  sendKept(): void {
    const { value: state } = this.state;
    if (state.step !== 'kept') return;
    this.state.value = IDLE;
    void this.store(this.send(state.voice));
  }

  deleteKept(): void {
    if (this.state.value.step !== 'kept') return;
    this.state.value = IDLE;
    this.needs.forgetDraft();
    this.keepNext();
  }

  /** Shows a voice again that waited to be sent when the app was closed. */
  restore(voice: SpokenVoice): void {
    if (this.state.value.step === 'idle') this.state.value = { step: 'kept', voice };
  }

  /** Opens the microphone. It writes into a single file, so a second recording waits for the first. */
  private open(isWanted: () => boolean): Promise<Recording | undefined> {
    return this.inTurn(() => (isWanted() ? this.needs.record() : undefined));
  }

  private follow(recording: Recording): void {
    this.state.value = { step: 'recording', recording, isCancelling: false, isSilent: false };
    const { isCutOff, seconds } = recording;
    setTimeout(() => this.lookForSound(recording), LONGEST_SILENCE);
    seconds.subscribe(() => {
      if (!this.isCurrent(recording) || seconds.value < LONGEST_VOICE) return;
      if (!this.isCancelling) this.finish(this.send); // otherwise the finger decides
    });
    isCutOff.subscribe(() => {
      if (this.isCurrent(recording)) this.interrupt();
    });
  }

  private lookForSound(recording: Recording): void {
    const { value: state } = this.state;
    if (state.step !== 'recording' || state.recording !== recording) return;
    if (recording.seconds.value) return;
    this.state.value = { ...state, isSilent: true };
    this.needs.showFailure(new Failure('SilentMicrophoneError', 'The microphone gives no sound'));
  }

  private get isCancelling(): boolean {
    const { value: state } = this.state;
    return state.step === 'recording' && state.isCancelling;
  }

  private isCurrent(recording: Recording): boolean {
    const { value: state } = this.state;
    return state.step === 'recording' && state.recording === recording;
  }

  private finish(use: (voice: SpokenVoice) => Promise<void>): void {
    const { value: state } = this.state;
    if (state.step !== 'recording') return;
    const { isSilent, recording } = state;
    const seconds = recording.seconds.value;
    if (seconds >= SHORTEST_VOICE) {
      this.state.value = IDLE;
      void this.store(use({ seconds, file: recording.finish() }));
    } else {
      this.cancel();
      if (seconds || !isSilent) this.needs.tellTooShort();
    }
  }

  private async store(storing: Promise<void>): Promise<void> {
    this.unstored.value++;
    await storing;
    this.unstored.value--;
    this.keepNext();
  }

  /** Waits for voices that are being stored, since these delete the chat's draft. */
  private keepNext(): void {
    if (this.state.value.step !== 'idle' || this.unstored.value) return;
    const voice = this.unsent.shift();
    if (voice) void this.store(this.keep(voice));
  }

  private readonly send = async (voice: SpokenVoice): Promise<void> => {
    try {
      await this.needs.send(voice);
    } catch (error) {
      this.needs.showFailure(error);
      const isWhole = await voice.file.then(Boolean, () => false);
      if (isWhole) await this.keep(voice);
    }
  };

  /** Keeps a voice. The state changes before the file is written, or another press would record instead. */
  private readonly keep = async (voice: SpokenVoice): Promise<void> => {
    if (this.state.value.step !== 'idle') {
      this.unsent.push(voice);
      return;
    }
    const kept: VoiceState = { step: 'kept', voice };
    this.state.value = kept;
    try {
      await voice.file;
      if (this.state.value === kept) await this.needs.keepDraft(voice);
    } catch (error) {
      if (this.state.value !== kept) return; // it was sent meanwhile, and `send` reports the failure
      this.state.value = IDLE;
      this.needs.showFailure(error);
    }
  };
}

import { LONGEST_VOICE, type Recording } from '../../platform/RecordVoice.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** In seconds. Whoever has only touched the button has said nothing. */
const SHORTEST_VOICE = 1;
/** In pixels above the place where the finger went down: what is between the two stays as it was. */
const CANCELS_ABOVE = 30;
const GOES_ON_BELOW = 10;

/** How long it is, people see before its file is there. */
export interface SpokenVoice {
  readonly seconds: number;
  readonly file: Promise<Blob>;
}

type VoiceState =
  | { readonly step: 'idle' }
  /** Until the microphone is on: the browser may have to ask. */
  | { readonly step: 'opening' }
  | { readonly step: 'recording'; readonly recording: Recording; readonly isCancelling: boolean }
  /** Waits for the bar's send button. */
  | { readonly step: 'kept'; readonly voice: SpokenVoice };

interface VoiceNeeds {
  record: () => Promise<Recording>;
  /** Fails when the voice is not stored: then it is kept here. */
  send: (voice: SpokenVoice) => Promise<void>;
  /** For a voice that waits, whose file is there now: it should outlive the app. */
  keepDraft: (voice: SpokenVoice) => void;
  /** Somebody has dropped the voice that waited. */
  forgetDraft: () => void;
  tellTooShort: () => void;
  showFailure: (error: unknown) => void;
}

const IDLE: VoiceState = { step: 'idle' };

/** What becomes of a voice while a finger holds the button, and after it has left. */
export class VoiceRecorder {
  readonly state = new ValueNotifier<VoiceState>(IDLE);
  private readonly inTurn = oneAfterTheOther();

  constructor(private readonly needs: VoiceNeeds) {}

  /** Nothing happens while another voice waits. */
  async press(): Promise<void> {
    if (this.state.value.step !== 'idle') return;
    const opening: VoiceState = { step: 'opening' };
    this.state.value = opening;
    const isWanted = () => this.state.value === opening;
    try {
      const recording = await this.open(isWanted);
      if (!recording) return;
      if (isWanted()) this.follow(recording);
      else recording.cancel();
    } catch (error) {
      if (isWanted()) this.state.value = IDLE;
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

  /** The finger has left by itself. */
  release(): void {
    const { step } = this.state.value;
    if (step === 'recording' && !this.isCancelling) this.finish(this.send);
    else if (step !== 'kept') this.drop();
  }

  /** Somebody else needs the microphone, or has taken the finger away: nobody has decided to send it. */
  interrupt(): void {
    const { step } = this.state.value;
    if (step === 'recording') this.finish(this.keep);
    else if (step === 'opening') this.drop();
  }

  sendKept(): void {
    const { value: state } = this.state;
    if (state.step !== 'kept') return;
    this.state.value = IDLE;
    void this.send(state.voice);
  }

  drop(): void {
    const { value: state } = this.state;
    this.state.value = IDLE;
    if (state.step === 'recording') state.recording.cancel();
    if (state.step === 'kept') this.needs.forgetDraft();
  }

  /** For one that waited when the app ended. */
  restore(voice: SpokenVoice): void {
    if (this.state.value.step === 'idle') this.state.value = { step: 'kept', voice };
  }

  /** The microphone writes into one file: no second one is opened meanwhile. */
  private open(isWanted: () => boolean): Promise<Recording | undefined> {
    return this.inTurn(() => (isWanted() ? this.needs.record() : undefined));
  }

  private follow(recording: Recording): void {
    this.state.value = { step: 'recording', recording, isCancelling: false };
    const { isCutOff, seconds } = recording;
    seconds.subscribe(() => {
      if (!this.isCurrent(recording) || seconds.value < LONGEST_VOICE) return;
      if (!this.isCancelling) this.finish(this.send); // otherwise the finger decides
    });
    isCutOff.subscribe(() => {
      if (this.isCurrent(recording)) this.interrupt();
    });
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
    const { recording } = state;
    const seconds = recording.seconds.value;
    if (seconds >= SHORTEST_VOICE) {
      this.state.value = IDLE;
      void use({ seconds, file: recording.finish() });
    } else {
      this.drop();
      this.needs.tellTooShort();
    }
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

  /** At once: until its file is there another press would record in its place. */
  private readonly keep = async (voice: SpokenVoice): Promise<void> => {
    if (this.state.value.step !== 'idle') return;
    const kept: VoiceState = { step: 'kept', voice };
    this.state.value = kept;
    try {
      await voice.file;
      if (this.state.value === kept) this.needs.keepDraft(voice);
    } catch (error) {
      if (this.state.value !== kept) return; // who sends it hears of it there
      this.state.value = IDLE;
      this.needs.showFailure(error);
    }
  };
}

import type { ValueNotifier } from './ValueNotifier.ts';

/** In seconds. What is said afterwards is not recorded. */
export const LONGEST_VOICE = 60;

/** Fails where there is no microphone, or people don't allow it. */
export type RecordVoice = () => Promise<Recording>;

/** Fails when it is nothing that people can hear. */
export type OpenVoice = (file: Blob) => Promise<VoiceNote>;

export interface Recording {
  /** Of the sound that has come from the microphone so far. */
  readonly seconds: ValueNotifier<number>;
  /** The microphone was taken away: there is only silence from then on. */
  readonly isCutOff: ValueNotifier<boolean>;
  /** The microphone ends at once, the file follows. */
  finish(): Promise<Blob>;
  cancel(): void;
}

export interface VoiceNote {
  /** Every player reads it, and knows how long it is. */
  file: Blob;
  seconds: number;
}

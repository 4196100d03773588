import type { ValueNotifier } from './ValueNotifier.ts';

/** In seconds. What is said afterwards is not recorded. */
export const LONGEST_VOICE = 60;

/** Fails where there is no microphone, or people don't allow it. */
export type RecordVoice = () => Promise<Recording>;

/** To be called when people may soon speak: the beginning of what they say would be missing otherwise. */
export type PrepareToRecord = () => void;

/** Fails when there is no sound in the file. */
export type OpenVoice = (file: Blob) => Promise<VoiceNote>;

export interface Recording {
  /** The length of the sound that has come from the microphone so far. */
  readonly seconds: ValueNotifier<number>;
  /** The microphone was taken away: there is only silence from then on. */
  readonly isCutOff: ValueNotifier<boolean>;
  /** Switches the microphone off at once. The file takes a moment longer. */
  finish(): Promise<Blob>;
  cancel(): void;
}

export interface VoiceNote {
  /** In a form that every player can read, and whose length it knows. */
  file: Blob;
  seconds: number;
}

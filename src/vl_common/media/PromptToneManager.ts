/** Times are in seconds, pitches in hertz. */
interface PromptTone {
  /** After this time the tone is repeated. */
  readonly period: number;
  readonly notes: readonly { start: number; length: number; pitch: number }[];
}

const chime = (start: number) => [
  { start, length: 0.5, pitch: 659 },
  { start: start + 0.15, length: 0.5, pitch: 831 },
  { start: start + 0.3, length: 0.6, pitch: 988 },
];

export const promptTones = {
  /** For the person who is called. */
  ringing: { period: 3, notes: [...chime(0), ...chime(0.9)] },
  /** For the caller, while the other phone rings. */
  calling: { period: 4, notes: [{ start: 0, length: 1, pitch: 425 }] },
} satisfies Record<string, PromptTone>;

const VOLUME = 0.2;
/** Each note fades in and out: without that it would click. */
const FADING = 0.02;

/** Plays one tone at a time, which is computed: there are no sound files. Browsers are silent before the first tap. */
export class PromptToneManager {
  private context: AudioContext | undefined;

  /** Repeats the tone until `stopPlay`. */
  play(tone: PromptTone): void {
    this.stopPlay();
    this.context = new AudioContext();
    const source = this.context.createBufferSource();
    source.buffer = record(tone, this.context);
    source.loop = true;
    source.connect(this.context.destination);
    source.start();
  }

  stopPlay(): void {
    this.context?.close().catch(console.error);
    this.context = undefined;
  }
}

function record({ notes, period }: PromptTone, context: AudioContext): AudioBuffer {
  const { sampleRate } = context;
  const buffer = context.createBuffer(1, period * sampleRate, sampleRate);
  const samples = buffer.getChannelData(0);
  for (const { length, pitch, start } of notes) {
    const first = Math.round(start * sampleRate);
    for (let i = 0; i < length * sampleRate; i++) {
      const time = i / sampleRate;
      const loudness = VOLUME * Math.min(1, time / FADING, (length - time) / FADING);
      samples[first + i] =
        (samples[first + i] ?? 0) + loudness * Math.sin(2 * Math.PI * pitch * time);
    }
  }
  return buffer;
}

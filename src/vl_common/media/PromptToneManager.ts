import { whenThereIsTime } from '../utils/whenThereIsTime.ts';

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

/** On an iPhone a tap beside all buttons is no `click`. */
const TAPS = ['touchend', 'click', 'keydown'];

/**
 * Plays one tone at a time, which is computed: there are no sound files. Browsers let a page sound only after a tap, and
 * Safari asks for one for each new context. So there is one context, which wakes up in the first tap anywhere on the page
 * and sleeps while nothing sounds. A tone that is still silent begins with the next tap.
 */
export class PromptToneManager {
  private context: AudioContext | undefined;
  private hasBeenAwake = false;
  private source: AudioBufferSourceNode | undefined;

  constructor() {
    const onTap = () => {
      if (!this.hasBeenAwake || this.source) this.wake();
    };
    for (const type of TAPS) addEventListener(type, onTap, { capture: true, passive: true });
    whenThereIsTime(() => {
      this.makeContext(); // it may take a tenth of a second, for which no tap should wait
      this.sleep();
    });
  }

  /** Repeats the tone until `stopPlay`. */
  play(tone: PromptTone): void {
    this.source?.stop();
    const context = this.wake();
    this.source = context.createBufferSource();
    this.source.buffer = record(tone, context);
    this.source.loop = true;
    this.source.connect(context.destination);
    this.source.start();
  }

  stopPlay(): void {
    this.source?.stop();
    this.source = undefined;
    this.sleep();
  }

  private makeContext(): AudioContext {
    this.context ??= new AudioContext();
    return this.context;
  }

  private wake(): AudioContext {
    const context = this.makeContext();
    const onAwake = () => {
      this.hasBeenAwake = true;
      this.sleep();
    };
    context.resume().then(onAwake, console.error);
    return context;
  }

  /** Unless something sounds. */
  private sleep(): void {
    if (!this.source) this.context?.suspend().catch(console.error);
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

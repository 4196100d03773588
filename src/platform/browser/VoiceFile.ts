import {
  ADTS,
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  canEncodeAudio,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  type InputAudioTrack,
  MP3,
  MP4,
  Mp4OutputFormat,
  OGG,
  Output,
  Quality,
  WAVE,
} from 'mediabunny';
import type { VoiceNote } from '../RecordVoice.ts';
import { checkedFile } from './checkedSource.ts';
import { halveSound } from './halveSound.ts';

/** Browsers with an encoder of their own take only some rates. */
const QUALITY = new Quality({ bitrate: 32_000 });
/** Samples a second. With more, a voice sounds worse: bits go into what is too high to be heard in it. */
const ENOUGH = 32_000;
/** In seconds. Others may talk for longer than this app records, but not for half an hour. */
const LONGEST = 1800;
/** A second of sound has fifty pieces, or a hundred at most. Each takes memory, whatever is in it. */
const MOST_PIECES = 100 * LONGEST;

/** Writes AAC while people speak, so that the file is there when they stop. For a worker, one recording at a time. */
export class VoiceFile {
  private output = newOutput();
  private source: AudioSampleSource | undefined;
  private sampleRate = 0;
  private halve: ReturnType<typeof halveSound> | undefined;
  private length = 0;
  private written: Promise<void> = Promise.resolve();

  /** Begins a recording. An earlier one that was not finished is forgotten. */
  async begin(sampleRate: number): Promise<void> {
    const output = newOutput();
    this.output = output;
    this.source = new AudioSampleSource({ codec: 'aac', quality: QUALITY });
    this.halve = sampleRate > ENOUGH ? halveSound() : undefined;
    this.sampleRate = this.halve ? sampleRate / 2 : sampleRate;
    this.length = 0;
    this.written = Promise.resolve();
    output.addAudioTrack(this.source);
    const prepared = prepareEncoder(this.sampleRate);
    this.write(async () => {
      await prepared;
      await output.start();
    });
  }

  async add(sound: Float32Array<ArrayBuffer>): Promise<void> {
    const { source, sampleRate, length } = this;
    if (!source) return;
    const data = this.halve?.(sound) ?? sound;
    this.length += data.length;
    this.write(async () => {
      const timestamp = length / sampleRate;
      const form = { format: 'f32-planar', numberOfChannels: 1 } as const;
      const sample = new AudioSample({ data, sampleRate, timestamp, ...form });
      await source.add(sample);
      sample.close();
    });
  }

  /** Fails when an earlier step has failed, or when this worker has started after `begin`. */
  async finish(): Promise<Blob> {
    const { output, source, written } = this; // the next recording may begin meanwhile
    if (!source) throw new Error('The beginning of the recording is lost');
    this.source = undefined;
    await written;
    await output.finalize();
    return contentOf(output);
  }

  /**
   * Fails when the file is no voice. Raw AAC does not say how long it lasts, and browsers guess wrongly: it is copied into
   * an MP4, which does. Other files stay as they are.
   */
  async open(file: Blob): Promise<VoiceNote> {
    const input = new Input({
      source: checkedFile(file),
      formats: [MP4, ADTS, MP3, OGG, WAVE],
    });
    try {
      const track = await input.getPrimaryAudioTrack();
      if (!track) throw new Error('There is no sound in it');
      const seconds = await lengthOf(track, file.size);
      if ((await input.getFormat()) !== ADTS) return { file, seconds };
      return { file: await copySound(track), seconds };
    } finally {
      input.dispose();
    }
  }

  private write(step: () => Promise<void>): void {
    this.written = this.written.then(step);
    this.written.catch(() => {}); // `finish` tells it
  }
}

type Mp4 = Output<Mp4OutputFormat, BufferTarget>;

function newOutput(): Mp4 {
  const format = new Mp4OutputFormat({ fastStart: 'in-memory' });
  return new Output({ format, target: new BufferTarget() });
}

function contentOf({ target }: Mp4): Blob {
  return new Blob([target.buffer ?? ''], { type: 'audio/mp4' });
}

/** Returns how many seconds a voice lasts. Fails at the first piece that is too much for one. */
async function lengthOf(track: InputAudioTrack, fileSize: number): Promise<number> {
  const pieces = new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true });
  let count = 0;
  let size = 0;
  let seconds = 0;
  for await (const { byteLength, timestamp, duration } of pieces) {
    count++;
    size += byteLength;
    seconds = Math.max(seconds, timestamp + duration);
    if (count > MOST_PIECES || size > fileSize || seconds > LONGEST)
      throw new Error('This is too much for a voice');
  }
  return seconds;
}

/** Puts the AAC of a voice into an MP4. Nothing is encoded anew. */
async function copySound(track: InputAudioTrack): Promise<Blob> {
  const output = newOutput();
  const source = new EncodedAudioPacketSource('aac');
  output.addAudioTrack(source);
  await output.start();
  const decoderConfig = (await track.getDecoderConfig()) ?? undefined;
  for await (const packet of new EncodedPacketSink(track).packets())
    await source.add(packet, { decoderConfig });
  await output.finalize();
  return contentOf(output);
}

/**
 * Loads an encoder where the browser has none, or none for so few bits. It is large, so it comes with the first
 * recording.
 */
async function prepareEncoder(sampleRate: number): Promise<void> {
  const voice = { numberOfChannels: 1, sampleRate, quality: QUALITY };
  if (await canEncodeAudio('aac', voice)) return;
  const { registerAacEncoder } = await import('@mediabunny/aac-encoder');
  registerAacEncoder();
}

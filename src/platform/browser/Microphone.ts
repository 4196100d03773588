import { Failure } from '../Failure.ts';
import { nameOfError } from '../nameOfError.ts';
import { LONGEST_VOICE, type Recording } from '../RecordVoice.ts';
import { inTime } from '../threads/inTime.ts';
import { ValueNotifier } from '../ValueNotifier.ts';
import tapAddress from './microphoneTap.ts?worker&url';
import type { VoiceFile } from './VoiceFile.ts';

/** In milliseconds. Where the phone has stopped the sound’s thread, the last tenth of a second never comes. */
const PATIENCE = 500;

const FAILURES: Record<string, string> = {
  NotAllowedError: 'VoiceRefusedError',
  NotFoundError: 'NoVoiceMicrophoneError',
  NotReadableError: 'BusyCallDevicesError',
};

/** Records voices. The sound goes to `microphoneTap`, from there to here, and to `voiceFile`, which lives in a worker. */
export class Microphone {
  private next: Promise<AudioContext> | undefined;

  constructor(private readonly voiceFile: VoiceFile) {}

  /** Makes all that the next recording needs beside the microphone. A phone takes some tenths of a second for it. */
  prepare(): Promise<AudioContext> {
    this.next ??= newContext().catch((error) => {
      this.next = undefined;
      throw error;
    });
    return this.next;
  }

  async record(): Promise<Recording> {
    const opening = openMicrophone(); // at once: what people say before it is open is lost
    const preparing = this.prepare();
    this.next = undefined;
    try {
      const [context, microphone] = await Promise.all([preparing, opening]);
      return new BrowserRecording(context, microphone, this.voiceFile);
    } catch (error) {
      opening.then(switchOff, () => {});
      preparing.then(
        (context) => context.close(),
        () => {},
      );
      throw error;
    }
  }
}

/** Returns a context that sleeps until somebody speaks. */
async function newContext(): Promise<AudioContext> {
  const context = new AudioContext();
  context.suspend().catch(() => {}); // Safari answers only after a tap
  await context.audioWorklet.addModule(tapAddress);
  return context;
}

/** Asks the user, unless they have allowed it before. */
async function openMicrophone(): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: true });
  } catch (error) {
    const name = FAILURES[nameOfError(error)];
    throw name ? new Failure(name, 'The microphone stays off', { cause: error }) : error;
  }
}

function switchOff(microphone: MediaStream): void {
  for (const track of microphone.getTracks()) track.stop();
}

class BrowserRecording implements Recording {
  readonly seconds = new ValueNotifier(0);
  readonly isCutOff = new ValueNotifier(false);
  private readonly tap: AudioWorkletNode;
  private readonly isComplete: Promise<void>;
  private length = 0;

  constructor(
    private readonly context: AudioContext,
    private readonly microphone: MediaStream,
    private readonly voiceFile: VoiceFile,
  ) {
    this.tap = new AudioWorkletNode(context, 'microphone-tap', { numberOfOutputs: 0 });
    context.createMediaStreamSource(microphone).connect(this.tap);
    // Only now, since Safari wants a tap for it while no microphone is open. It fails when the finger has left already.
    context.resume().catch(() => {});
    voiceFile.begin(context.sampleRate).catch(() => {}); // `finish` fails then, too
    this.isComplete = new Promise((resolve) => {
      this.tap.port.onmessage = ({ data }) => (data === 'end' ? resolve() : this.add(data));
    });
    for (const track of microphone.getTracks()) {
      track.onended = () => this.cutOff();
      track.onmute = () => this.cutOff();
    }
  }

  async finish(): Promise<Blob> {
    this.tap.port.postMessage('end');
    switchOff(this.microphone);
    await inTime(this.isComplete, PATIENCE);
    void this.context.close();
    return this.voiceFile.finish();
  }

  cancel(): void {
    switchOff(this.microphone);
    void this.context.close();
  }

  private add(samples: Float32Array<ArrayBuffer>): void {
    const { sampleRate } = this.context;
    const rest = samples.subarray(0, LONGEST_VOICE * sampleRate - this.length);
    if (!rest.length) return;
    this.length += rest.length;
    this.voiceFile.add(rest.slice()).catch(() => {});
    this.seconds.value = this.length / sampleRate;
  }

  private cutOff(): void {
    this.isCutOff.value = true;
  }
}

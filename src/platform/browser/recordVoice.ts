import { Failure } from '../Failure.ts';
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

/** Microphone → `microphoneTap` → here → `voiceFile`, which lives in a worker. */
export async function recordVoice(voiceFile: VoiceFile): Promise<Recording> {
  const context = new AudioContext();
  try {
    await context.audioWorklet.addModule(tapAddress);
    // Last, so that nothing can fail while it listens.
    const microphone = await openMicrophone();
    return new BrowserRecording(context, microphone, voiceFile);
  } catch (error) {
    await context.close();
    throw error;
  }
}

/** Asks the user, unless they have allowed it before. */
async function openMicrophone(): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: true });
  } catch (error) {
    const name = error instanceof Error && FAILURES[error.name];
    throw name ? new Failure(name, 'The microphone stays off', { cause: error }) : error;
  }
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
    void context.resume(); // it may have waited for the first tap on this page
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
    this.endMicrophone();
    await inTime(this.isComplete, PATIENCE);
    void this.context.close();
    return this.voiceFile.finish();
  }

  cancel(): void {
    this.endMicrophone();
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

  private endMicrophone(): void {
    for (const track of this.microphone.getTracks()) track.stop();
  }
}

import type { VoiceFile } from '../src/platform/browser/VoiceFile.ts';
import { WorkerThread } from '../src/platform/threads/WorkerThread.ts';

const SAMPLE_RATE = 48_000;

/** Measures how large a minute of voice is. */
export async function minuteOfVoice(): Promise<string[]> {
  const start = () =>
    new Worker(new URL('../src/app/workers/voiceWorker.ts', import.meta.url), { type: 'module' });
  const file = new WorkerThread<VoiceFile>(start).tasks;
  await file.begin(SAMPLE_RATE);
  for (let second = 0; second < 60; second++) await file.add(speak());
  const { size } = await file.finish();
  return [`a minute of voice: ${(size / 1000).toFixed(0)} kB`];
}

/** Returns a second of a made-up voice: four syllables, without high tones, and the hiss of every microphone. */
function speak(): Float32Array<ArrayBuffer> {
  let voice = 0;
  return Float32Array.from({ length: SAMPLE_RATE }, (_, i) => {
    const second = i / SAMPLE_RATE;
    const loudness = Math.max(0, Math.sin(second * 8 * Math.PI));
    const throat = ((second * 140) % 1) - 0.5;
    voice += 0.1 * (throat - voice);
    return loudness * voice + 0.003 * Math.random();
  });
}

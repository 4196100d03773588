import { registerAacEncoder } from '@mediabunny/aac-encoder';
import {
  AdtsOutputFormat,
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  canEncodeAudio,
  Output,
} from 'mediabunny';
import { expect, test, vi } from 'vitest';
import { Microphone } from './Microphone.ts';
import { VoiceFile } from './VoiceFile.ts';

async function lengthOf(file: Blob): Promise<number> {
  const player = new Audio(URL.createObjectURL(file));
  await new Promise((resolve) => player.addEventListener('loadedmetadata', resolve));
  URL.revokeObjectURL(player.src);
  return player.duration;
}

/** As other clients send it. */
async function rawAac(seconds: number): Promise<Blob> {
  if (!(await canEncodeAudio('aac'))) registerAacEncoder();
  const output = new Output({ format: new AdtsOutputFormat(), target: new BufferTarget() });
  const source = new AudioSampleSource({ codec: 'aac', bitrate: 48_000 });
  output.addAudioTrack(source);
  await output.start();
  for (let second = 0; second < seconds; second++) {
    const data = Float32Array.from({ length: 44_100 }, () => Math.random() * second);
    const form = { format: 'f32-planar', numberOfChannels: 1, sampleRate: 44_100 } as const;
    const sample = new AudioSample({ data, timestamp: second, ...form });
    await source.add(sample);
    sample.close();
  }
  await output.finalize();
  return new Blob([output.target.buffer ?? ''], { type: 'audio/mp3' });
}

test('what was said is a file soon after the finger has left, and the microphone is off at once', async () => {
  const stop = vi.spyOn(MediaStreamTrack.prototype, 'stop');
  const voiceFile = new VoiceFile();
  const recording = await new Microphone(voiceFile).record();
  await expect.poll(() => recording.seconds.value).toBeGreaterThan(2);
  const finished = recording.finish();
  expect(stop).toHaveBeenCalled();
  const file = await finished;
  const { seconds } = await voiceFile.open(file);
  expect(seconds).toBeCloseTo(recording.seconds.value, 1);
  expect(await lengthOf(file)).toBeCloseTo(seconds, 1);
});

test.each([44_100, 48_000])(
  'a minute costs 300 kB at most, recorded with %i Hz',
  async (sampleRate) => {
    const voiceFile = new VoiceFile();
    await voiceFile.begin(sampleRate);
    const noise = () => Float32Array.from({ length: sampleRate }, () => Math.random() - 0.5);
    for (let second = 0; second < 10; second++) await voiceFile.add(noise());
    const { file, seconds } = await voiceFile.open(await voiceFile.finish());
    expect(seconds).toBeCloseTo(10, 1);
    expect(file.size / seconds).toBeLessThan(300_000 / 60);
  },
);

test('raw AAC shows its true length, and what is no sound is refused', async () => {
  const voiceFile = new VoiceFile();
  const raw = await rawAac(120);
  const { file, seconds } = await voiceFile.open(raw);
  expect(seconds).toBeCloseTo(120, 0);
  expect(await lengthOf(file)).toBeCloseTo(120, 0);
  await expect(voiceFile.open(new Blob(['<!doctype html>']))).rejects.toThrow();
});

import { expect, test } from 'vitest';
import { halveSound } from './halveSound.ts';

const SAMPLE_RATE = 48_000;

test.each([
  ['a voice stays as loud', 300, 1],
  ['an “s” too', 8_000, 1],
  ['what is too high is gone', 16_000, 0],
])('%s', (_, pitch, loudness) => {
  const sound = Float32Array.from({ length: SAMPLE_RATE }, (_, i) =>
    Math.sin((2 * Math.PI * pitch * i) / SAMPLE_RATE),
  );
  const halve = halveSound();
  const parts = [sound.subarray(0, 1), sound.subarray(1, 4096), sound.subarray(4096)];
  const half = parts.flatMap((part) => [...halve(part)]);
  expect(half).toHaveLength(SAMPLE_RATE / 2);
  const energy = half.reduce((sum, sample) => sum + sample ** 2, 0);
  expect(energy / half.length).toBeCloseTo(loudness / 2, 2);
});

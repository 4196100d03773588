import { expect, test, vi } from 'vitest';
import { PromptToneManager, promptTones } from './PromptToneManager.ts';

test('one tone plays at a time, over and over, until it is stopped', async () => {
  const close = vi.spyOn(AudioContext.prototype, 'close');
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  const tones = new PromptToneManager();
  tones.play(promptTones.calling);
  tones.play(promptTones.ringing);
  expect(close).toHaveBeenCalledTimes(1);
  const [, source] = start.mock.contexts;
  if (!(source instanceof AudioBufferSourceNode)) throw new Error('Nothing plays');
  expect(source).toMatchObject({ loop: true, buffer: { duration: 3 } });
  const samples = source.buffer?.getChannelData(0) ?? new Float32Array();
  const loudest = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
  expect(loudest).toBeGreaterThan(0.1);
  expect(loudest).toBeLessThan(1);
  tones.stopPlay();
  tones.stopPlay();
  expect(close).toHaveBeenCalledTimes(2);
});

import { afterEach, expect, test, vi } from 'vitest';
import { finger } from '../../../tests/support/finger.ts';
import { PromptToneManager, promptTones } from './PromptToneManager.ts';

const contexts: AudioContext[] = [];

/** Sounds as in Safari: only once somebody has tapped, and each context wants a tap that wakes it. */
class SafarisContext extends AudioContext {
  private isAllowed = false;

  constructor() {
    super();
    void super.suspend();
    contexts.push(this);
  }

  override async resume(): Promise<void> {
    this.isAllowed ||= Reflect.get(window, 'event') instanceof TouchEvent;
    return this.isAllowed ? super.resume() : new Promise(() => {});
  }
}
vi.stubGlobal('AudioContext', SafarisContext);
afterEach(() => void contexts.splice(0));

const states = () => contexts.map(({ state }) => state);
const tap = () => finger.tap({ x: 5, y: 5 });

test('a tone that nobody could hear begins with the next tap, and others need none', async () => {
  const tones = new PromptToneManager();
  tones.play(promptTones.ringing);
  expect(states()).toEqual(['suspended']);
  await tap();
  await expect.poll(states).toEqual(['running']);
  tones.stopPlay();
  await expect.poll(states).toEqual(['suspended']);
  tones.play(promptTones.ringing);
  await expect.poll(states).toEqual(['running']);
  tones.stopPlay();
});

test('a tap long before is enough, and nothing is awake until it rings', async () => {
  const tones = new PromptToneManager();
  await tap();
  await expect.poll(states).toEqual(['suspended']);
  tones.play(promptTones.ringing);
  await expect.poll(states).toEqual(['running']);
  tones.stopPlay();
});

test('one tone plays at a time, over and over, until it is stopped', () => {
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  const stop = vi.spyOn(AudioBufferSourceNode.prototype, 'stop');
  const tones = new PromptToneManager();
  tones.play(promptTones.calling);
  tones.play(promptTones.ringing);
  const [first, source] = start.mock.contexts;
  expect(stop.mock.contexts).toEqual([first]);
  if (!(source instanceof AudioBufferSourceNode)) throw new Error('Nothing plays');
  expect(source).toMatchObject({ loop: true, buffer: { duration: 3 } });
  const samples = source.buffer?.getChannelData(0) ?? new Float32Array();
  const loudest = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
  expect(loudest).toBeGreaterThan(0.1);
  expect(loudest).toBeLessThan(1);
  tones.stopPlay();
  tones.stopPlay();
  expect(stop.mock.contexts).toEqual([first, source]);
});

import { expect, test } from 'vitest';
import { VoiceFile } from './VoiceFile.ts';

test('a file of a million pieces is no voice, though there is nothing in them', async () => {
  const piece = Uint8Array.of(0xff, 0xf1, 0x50, 0x40, 0, 0xff, 0xfc);
  const file = new Blob(Array(2 ** 20).fill(piece));
  await expect(new VoiceFile().open(file)).rejects.toThrow('too much');
});

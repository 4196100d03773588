import {
  BufferTarget,
  EncodedPacket,
  EncodedVideoPacketSource,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';
import { expect, test } from 'vitest';
import { checkedFile } from './checkedSource.ts';

/** A part of a film with a list of a million pictures, of one byte each: `moof(traf(tfhd, trun))`. */
const MILLION = Buffer.from(
  '0000003c6d6f6f6600000034747261660000001c746668640000003800000001000000010000000100000000' +
    '000000107472756e0000000000100000',
  'hex',
);

/** Films are written like this while a screen is recorded. */
async function recordScreen(): Promise<ArrayBuffer> {
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'fragmented' }), target });
  const pictures = new EncodedVideoPacketSource('vp9');
  output.addVideoTrack(pictures);
  await output.start();
  const decoderConfig = { codec: 'vp09.00.10.08', codedWidth: 30, codedHeight: 20 };
  for (let second = 0; second < 60; second++)
    await pictures.add(new EncodedPacket(Buffer.from('a picture'), 'key', second, 1), {
      decoderConfig,
    });
  await output.finalize();
  return target.buffer ?? new ArrayBuffer();
}

async function lengthOf(film: BlobPart[]): Promise<number | undefined> {
  const input = new Input({ source: checkedFile(new Blob(film)), formats: [MP4] });
  return (await input.getPrimaryVideoTrack())?.computeDuration();
}

test('a film that promises millions of pictures in some bytes is refused at once', async () => {
  const film = await recordScreen();
  expect(await lengthOf([film])).toBe(60);
  await expect(lengthOf([film, ...Array(9).fill(MILLION)])).rejects.toThrow('No film');
});

/*
 * Makes an MP4 film inside a page, with the browser's own encoders and the Mediabunny library, and
 * brings it back as a file to choose. The library is put into the page first, then pictures from a
 * canvas and a tone are added to one output. The finished bytes travel to the test as base64.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import type { ChosenFile } from './takePhotos.ts';

/** In the page. */
declare const Mediabunny: typeof import('mediabunny');

interface Film {
  seconds: number;
  /** In bits a second. */
  bitrate?: number;
}

/**
 * Makes a film: one second in red, then blue, with a tone, and noise around it that can't be made smaller. Its index
 * comes last, as phones write it.
 */
export async function takeFilm(page: Page, { seconds, bitrate = 1e6 }: Film): Promise<ChosenFile> {
  const library = readFileSync('node_modules/mediabunny/dist/bundles/mediabunny.min.cjs', 'utf8');
  // Evaluating returns the value of the last expression. The 0 keeps that from being the whole
  // library, and the global lets the next call reach it.
  await page.evaluate(`${library}; globalThis.Mediabunny = Mediabunny; 0`);
  const base64 = await page.evaluate(
    async ({ seconds, bitrate }) => {
      const canvas = new OffscreenCanvas(640, 360);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('There is nothing to draw on');
      const { AudioBufferSource, BufferTarget, CanvasSource, Mp4OutputFormat, Output } = Mediabunny;
      const target = new BufferTarget();
      const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target });
      const source = new CanvasSource(canvas, { codec: 'avc', bitrate, keyFrameInterval: 2 });
      output.addVideoTrack(source, { frameRate: 10 });
      const sound = new AudioBufferSource({ codec: 'opus', bitrate: 32_000 });
      output.addAudioTrack(sound);
      output.setMetadataTags({ comment: 'taken at home' });
      await output.start();
      const tone = new AudioBuffer({ length: 48_000 * seconds, sampleRate: 48_000 });
      // One turn of the sine takes about 126 samples, which at 48,000 a second gives a tone of
      // some 382 Hz.
      tone.copyToChannel(
        Float32Array.from({ length: tone.length }, (_, i) => Math.sin(i / 20)),
        0,
      );
      await sound.add(tone);
      const noise = context.createImageData(canvas.width, canvas.height);
      // A view on the same memory as the image: a number written here sets the four bytes of one
      // pixel.
      const pixels = new Uint32Array(noise.data.buffer);
      for (let frame = 0; frame < seconds * 10; frame++) {
        // The topmost byte is the opacity on little-endian machines, so setting it to ff makes
        // each random colour opaque.
        for (let i = 0; i < pixels.length; i++) pixels[i] = (Math.random() * 2 ** 32) | 0xff000000;
        // Replaces the whole canvas, so it must come before the rectangle, which leaves a border
        // of noise: 100 pixels at the sides, 50 above and below.
        context.putImageData(noise, 0, 0);
        // At ten frames a second, frames 0 to 9 are the first second. A film of one second
        // therefore has no blue.
        context.fillStyle = frame < 10 ? 'red' : 'blue';
        context.fillRect(100, 50, 440, 260);
        await source.add(frame / 10, 0.1);
      }
      // The buffer is filled when the output is finished, so it can't be read earlier.
      await output.finalize();
      const reader = new FileReader();
      reader.readAsDataURL(new Blob([target.buffer ?? '']));
      await new Promise((resolve) => reader.addEventListener('load', resolve));
      return String(reader.result).split(',')[1] ?? '';
    },
    { seconds, bitrate },
  );
  return { name: 'film.mp4', mimeType: 'video/mp4', buffer: Buffer.from(base64, 'base64') };
}

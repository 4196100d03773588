import { BufferTarget, CanvasSource, Mp4OutputFormat, Output } from 'mediabunny';

const FRAMES_A_SECOND = 10;

/** Returns a film of noise, which can't be made smaller. */
export async function makeFilm(seconds: number, bitrate: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(640, 360);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Nothing to draw on');
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat(), target });
  const source = new CanvasSource(canvas, { codec: 'avc', bitrate, keyFrameInterval: 2 });
  output.addVideoTrack(source, { frameRate: FRAMES_A_SECOND });
  await output.start();
  const noise = context.createImageData(canvas.width, canvas.height);
  const pixels = new Uint32Array(noise.data.buffer);
  for (let frame = 0; frame < seconds * FRAMES_A_SECOND; frame++) {
    for (let i = 0; i < pixels.length; i++) pixels[i] = (Math.random() * 2 ** 32) | 0xff000000;
    context.putImageData(noise, 0, 0);
    await source.add(frame / FRAMES_A_SECOND, 1 / FRAMES_A_SECOND);
  }
  await output.finalize();
  return new Blob([target.buffer ?? '']);
}

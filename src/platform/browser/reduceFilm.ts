import {
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  MATROSKA,
  MP4,
  Mp4OutputFormat,
  Output,
  QTFF,
  WEBM,
} from 'mediabunny';

/** In pixels, of the shorter side. */
const SIZE = 1080;

/** Takes up to twice its length. Fails where the device cannot do it. */
export async function reduceFilm(film: Blob, onProgress: (share: number) => void): Promise<Blob> {
  const input = new Input({ source: new BlobSource(film), formats: [MP4, QTFF, WEBM, MATROSKA] });
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat(), target });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error('This film has no picture');
    const { displayWidth, displayHeight } = track;
    const isLying = displayWidth > displayHeight;
    const isLarge = Math.min(displayWidth, displayHeight) > SIZE;
    const size = isLarge && (isLying ? { height: SIZE } : { width: SIZE });
    const video = { codec: 'avc' as const, bitrate: 5e6, frameRate: 30, ...size };
    const conversion = await Conversion.init({ input, output, tags: {}, video });
    if (!conversion.isValid) throw new Error('This film cannot be made smaller here');
    conversion.onProgress = onProgress;
    await conversion.execute();
    return new Blob([target.buffer ?? ''], { type: 'video/mp4' });
  } finally {
    input.dispose();
  }
}

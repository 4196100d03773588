import {
  CanvasSink,
  Input,
  type InputVideoTrack,
  MATROSKA,
  MP4,
  QTFF,
  type Source,
  WEBM,
} from 'mediabunny';
import type { FilmFacts, ReadPart } from '../FilmFacts.ts';
import { checkedFile, checkedSource } from './checkedSource.ts';

/** In pixels, of the longer side: as much as a phone shows. */
const LARGEST_STILL = 1280;

export function lookAtFilm(film: Blob): Promise<FilmFacts> {
  return look(checkedFile(film));
}

/** Reads only those parts that hold the index and the first picture. */
export function lookAtParts(size: number, read: ReadPart): Promise<FilmFacts> {
  return look(checkedSource(size, read));
}

async function look(source: Source): Promise<FilmFacts> {
  const input = new Input({ source, formats: [MP4, QTFF, WEBM, MATROSKA] });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error('This film has no picture');
    const seconds = await track.computeDuration();
    const { displayWidth: width, displayHeight: height } = track;
    const still = await drawStill(track).catch((error) => {
      console.info('This film cannot be shown here:', error);
      return undefined;
    });
    return { width, height, seconds, still };
  } finally {
    input.dispose();
  }
}

/** A `<video>` that is drawn before it plays gives a black picture, and no error. */
async function drawStill(track: InputVideoTrack): Promise<Blob> {
  const { displayWidth, displayHeight } = track;
  const scale = Math.min(1, LARGEST_STILL / Math.max(displayWidth, displayHeight));
  const width = Math.round(displayWidth * scale);
  const height = Math.round(displayHeight * scale);
  const sink = new CanvasSink(track, { width, height, fit: 'fill' });
  const first = await sink.getCanvas(await track.getFirstTimestamp());
  if (!first) throw new Error('This film has no picture');
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.drawImage(first.canvas, 0, 0);
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 });
}

/** The width of the filter, in samples. A wider one takes away less of the sound that should stay. */
const WIDTH = 47;
const MIDDLE = (WIDTH - 1) / 2;

/** Keeps the tones that half as many samples can hold. */
const FILTER = Float32Array.from({ length: WIDTH }, (_, i) => {
  const distance = Math.PI * (i - MIDDLE);
  const wave = distance ? Math.sin(distance / 2) / distance : 0.5;
  const angle = (2 * distance) / (WIDTH + 1);
  const fading = 0.42 + 0.5 * Math.cos(angle) + 0.08 * Math.cos(2 * angle);
  return wave * fading;
});

/**
 * For sound that comes in parts: returns a function that halves the number of samples. Tones that are too high for so
 * few samples are taken out, or they would be heard as lower ones.
 */
export function halveSound(): (part: Float32Array) => Float32Array<ArrayBuffer> {
  let before = new Float32Array(WIDTH - 1);
  return (part) => {
    const sound = new Float32Array(before.length + part.length);
    sound.set(before);
    sound.set(part, before.length);
    const length = Math.floor((sound.length - WIDTH) / 2) + 1;
    before = sound.slice(2 * length);
    return Float32Array.from({ length }, (_, i) =>
      FILTER.reduce((sum, weight, k) => sum + weight * (sound[2 * i + k] ?? 0), 0),
    );
  };
}

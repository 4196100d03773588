/** In samples. The more, the less is lost of what may stay. */
const WIDTH = 47;
const MIDDLE = (WIDTH - 1) / 2;

/** Lets through what fits into half as many samples. */
const FILTER = Float32Array.from({ length: WIDTH }, (_, i) => {
  const distance = Math.PI * (i - MIDDLE);
  const wave = distance ? Math.sin(distance / 2) / distance : 0.5;
  const angle = (2 * distance) / (WIDTH + 1);
  const fading = 0.42 + 0.5 * Math.cos(angle) + 0.08 * Math.cos(2 * angle);
  return wave * fading;
});

/**
 * For sound that comes in parts: gives half as many samples a second. What is too high for them is taken out, or it
 * would be heard as something lower.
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

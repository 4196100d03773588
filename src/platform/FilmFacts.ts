export interface FilmFacts {
  /** In pixels, as it is seen. */
  width: number;
  height: number;
  seconds: number;
  /** The film's first picture. None when this device cannot decode it. */
  still?: Blob | undefined;
}

/** Reads the bytes from `start` on, and ends before `end`. */
export type ReadPart = (start: number, end: number) => Promise<Uint8Array>;

export interface FilmFacts {
  /** In pixels, as it is seen. */
  width: number;
  height: number;
  seconds: number;
  /** The film's first picture. None when this device cannot decode it. */
  still?: Blob | undefined;
}

/** From one byte up to another, which is not among them. */
export type ReadPart = (start: number, end: number) => Promise<Uint8Array>;

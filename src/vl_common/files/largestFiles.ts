const MEGABYTE = 2 ** 20;

/**
 * In bytes, as they are on a server. Nobody downloads more: a hostile one may send data without end. Locking a file adds
 * 16 bytes.
 */
export const LARGEST_FILES = {
  /** The profile photo of a person, in a list. */
  face: 8 * MEGABYTE,
  photo: 20 * MEGABYTE,
  /** A minute as on a CD, which others may record, has 10.6 million bytes. */
  voice: 11 * MEGABYTE,
  film: 100 * MEGABYTE,
} as const;

export type FileKind = keyof typeof LARGEST_FILES;

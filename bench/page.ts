import { browserHost } from '../src/app/browserHost.ts';
import { openDatabase } from './openDatabase.ts';
import { readFrames } from './readFrames.ts';

const host = browserHost();

/** By name, so that one can be run alone. Each answers with its lines, "name: value unit". */
const measurements = {
  openDatabase: () => openDatabase(host),
  readFrames: () => readFrames(host),
};

export type Measurements = typeof measurements;

Object.assign(globalThis, { measurements });

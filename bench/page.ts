import { browserHost } from '../src/app/browserHost.ts';
import { checkSignatures } from './checkSignatures.ts';
import { openDatabase } from './openDatabase.ts';

const host = browserHost();

/** By name, so that one can be run alone. Each answers with its lines, "name: value unit". */
const measurements = {
  openDatabase: () => openDatabase(host),
  checkSignatures: () => checkSignatures(host),
};

export type Measurements = typeof measurements;

Object.assign(globalThis, { measurements });

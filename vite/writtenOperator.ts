import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';
import { readOperator } from '../src/chatcore/common/config/readOperator.ts';

const FILE = new URL('../operator.json', import.meta.url);

/** Tells the app whose servers it uses: those in the variable VITE_OPERATOR, or else in `operator.json`. */
export function writtenOperator(): Plugin {
  return {
    name: 'written-operator',
    config() {
      const { VITE_OPERATOR } = process.env;
      try {
        const operator = readOperator(VITE_OPERATOR || readFileSync(FILE, 'utf8'));
        process.env.VITE_OPERATOR = JSON.stringify(operator); // the bundler puts it into the code
      } catch (error) {
        const source = VITE_OPERATOR ? 'VITE_OPERATOR' : 'operator.json';
        throw sentence(`${source}: ${(error as Error).message}`);
      }
    },
  };
}

/** An error without its stack: the fault is in the operator's file, not in this code. */
function sentence(message: string): Error {
  const error = new Error(message);
  error.stack = String(error);
  return error;
}

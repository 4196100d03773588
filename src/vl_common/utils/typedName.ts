import { plainName } from '../../chatcore/common/plainName.ts';

/** Blanks of all kinds, and what only shapes the characters around it. */
const INVISIBLE = /^[\s\p{Default_Ignorable_Code_Point}\p{Cf}\p{M}\u2800]*$/u;

/** The name that people have typed, for themselves or for anything else. Empty when nobody would see it. */
export function typedName(text: string): string {
  const name = plainName(text);
  return INVISIBLE.test(name) ? '' : name;
}

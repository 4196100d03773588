import { expect, test } from 'vitest';
import { styledParts } from './styledParts.ts';

test.for([
  ['', []],
  ['a *b c* d', ['a ', 'bold:*b c*', ' d']],
  ['*one\nparagraph*', ['bold:*one\nparagraph*']],
  ['2 * 3', ['2 * 3']],
  ['**', ['**']],
  ['my_long_name', ['my', 'italic:_long_', 'name']],
  ['~no~ ```a b``` yes', ['strike:~no~', ' ', 'code:```a b```', ' yes']],
  ['x```a```', ['x```a```']],
  ['```a *b* c```', ['bold:```a *b* c```']],
] as const)('%s', ([text, parts]) => {
  const shown = styledParts(text).map((one) => (one.style ? `${one.style}:${one.text}` : one.text));
  expect(shown).toEqual(parts);
});

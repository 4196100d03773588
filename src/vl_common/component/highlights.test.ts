import { expect, test } from 'vitest';
import { splitAtHighlights } from './highlights.ts';

const onTap = () => {};

/** Returns the text, with brackets around the words that can be tapped. */
function marked(text: string, ...patterns: (string | RegExp)[]): string {
  const rules = patterns.map((pattern) => ({ pattern, onTap }));
  return splitAtHighlights(text, rules)
    .map((part) => (part.onTap ? `[${part.text}]` : part.text))
    .join('');
}

test.each([
  ['nothing to find', ['varlo'], 'nothing to find'],
  ['varlo or varlo', ['varlo'], '[varlo] or [varlo]'],
  ['aaa', ['aa'], '[aa]a'],
  ['from 12 to 345', [/\d+/], 'from [12] to [345]'],
  ['the longer one', ['the', 'the longer'], '[the longer] one'],
  ['abcdef', ['cde', 'abc'], '[abc]def'],
  ['an empty pattern', ['', /x*/, 'empty'], 'an [empty] pattern'],
])('%s', (text, patterns, expected) => {
  expect(marked(text, ...patterns)).toBe(expected);
});

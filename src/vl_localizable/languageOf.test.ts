import { expect, test } from 'vitest';
import { languageOf } from './languageOf.ts';

test.each([
  ['de-AT', 'de'],
  ['zh', 'zh'],
  ['zh-SG', 'zh'],
  ['zh-TW', 'zh_tw'],
  ['zh-HK', 'zh_tw'],
  ['zh-Hant', 'zh_tw'],
  ['en-US@posix', 'en'],
  ['C', 'en'],
])('a device set to %s starts in %s', (tag, language) => {
  expect(languageOf(tag)).toBe(language);
});

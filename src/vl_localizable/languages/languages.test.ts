import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { englishTexts, flatTexts } from '../../../tests/support/englishTexts.ts';

const FOLDER = 'src/vl_localizable/languages';
const languages = readdirSync(FOLDER)
  .filter((file) => file.endsWith('.json'))
  .map((file) => file.replace('.json', ''));

/** What the languages were made from. */
const english = read('src/vl_localizable/translatedEnglish.json');

/** The same in every language. */
const NAMES =
  /\$?\{\w+\}|(bunker|wss|https):\/\/|Sovna|Ruvo|Nostr|Tor|QR|Bluetooth|Wi-Fi|nsec|npub|NIP-96|Blossom|FileDrop|MinIO|meshchat|Dock/g;

const LATIN = /\p{Script=Latin}/u;
const scripts: Record<string, RegExp> = {
  ar: /\p{Script=Arabic}/u,
  bg: /\p{Script=Cyrillic}/u,
  el: /\p{Script=Greek}/u,
  fa: /\p{Script=Arabic}/u,
  hi: /\p{Script=Devanagari}/u,
  ja: /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]/u,
  ko: /\p{Script=Hangul}/u,
  ru: /\p{Script=Cyrillic}/u,
  th: /\p{Script=Thai}/u,
  uk: /\p{Script=Cyrillic}/u,
  // Without frequent characters that the other kind of Chinese writes in another way.
  zh: /(?![們這個時說對開關無為見點請檔訊圖設備])\p{Script=Han}/u,
  zh_tw: /(?![们这个时说对开关无为见点请档讯图设备])\p{Script=Han}/u,
};

/** Written in Latin letters all the same. Apple’s menus speak no Persian, and maybe no Bulgarian. */
const latinWords: Record<string, RegExp> = {
  bg: /\((File|Add to Dock|Add to Home Screen)\)/g,
  el: /email|bucket/g,
  fa: /«(File|Add to Dock|Add to Home Screen)»/g,
  ja: /OK/g,
};

/** What is wrong with a text, in words. */
type Rule = (text: string, original: string, translation: Map<string, string>) => boolean;
const rules = (language: string): Record<string, Rule> => ({
  'has other placeholders': (text, original) => placeholders(text) !== placeholders(original),
  'has letters of another script': (text) => {
    const words = text.replace(latinWords[language] ?? '', '').replace(NAMES, '');
    const letters = words.match(/\p{L}/gu) ?? [];
    return letters.some((letter) => !(scripts[language] ?? LATIN).test(letter));
  },
  'is still English': (text, original) =>
    text === original && /\p{L}{2}.* \p{L}{2}/u.test(text.replace(NAMES, '')),
  'has typewriter marks': (text) => /["']|\.\.\./.test(text),
  'ends like a sentence, or does not': (text, original) =>
    language !== 'th' && isSentence(text) !== isSentence(original),
  'quotes a label that no button has': (text, original, translation) =>
    labelsIn(original).some(
      (keys) => !keys.some((key) => text.includes(translation.get(key) ?? '')),
    ),
});

test('what has changed in English since it was translated is named here', async ({ annotate }) => {
  const changed = [...englishTexts()].filter(([key, text]) => english.get(key) !== text);
  if (changed.length) await annotate(`To translate: ${changed.map(([key]) => key).join(', ')}`);
});

test.each(languages)('%s says all that English says, in its own way', (language) => {
  const translation = read(`${FOLDER}/${language}.json`);
  expect([...translation.keys()].sort()).toEqual([...english.keys()].sort());
  const faults = [...translation].flatMap(([key, text]) =>
    Object.entries(rules(language))
      .filter(([, isBroken]) => isBroken(text, english.get(key) ?? '', translation))
      .map(([fault]) => `${key} ${fault}: ${text}`),
  );
  expect(faults).toEqual([]);
});

test.each(languages)('%s keeps the order where the app counts on it', (language) => {
  const translation = read(`${FOLDER}/${language}.json`);
  for (const key of ['comma', 'colon', 'two_sentences', 'day_and_time'])
    expect(translation.get(`vl_common.${key}`)).toMatch(/^\$\{(first|day)\}.*\$\{(second|time)\}$/);
  expect(translation.get('vl_login.agree_to_terms')).toMatch(/privacy_policy.*terms_of_service/);
});

function read(path: string): Map<string, string> {
  return flatTexts(JSON.parse(readFileSync(path, 'utf8')));
}

function placeholders(text: string): string {
  return [...new Set(text.match(/\$?\{\w+\}/g))].sort().join();
}

function isSentence(text: string): boolean {
  return /[.。।۔]\p{P}?$/u.test(text);
}

/** For each “label” in a text the names of the texts that may stand on the button. */
function labelsIn(text: string): string[][] {
  const quoted = [...text.matchAll(/“([^”]+)”/g)].flatMap(([, words = '']) => words.split(' - '));
  return quoted
    .map((words) => [...english].filter(([, label]) => label === words).map(([key]) => key))
    .filter((keys) => keys.length > 0);
}

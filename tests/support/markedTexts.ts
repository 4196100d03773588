import type { Plugin } from 'vite';
import { englishTexts, FORMS } from './englishTexts.ts';

/** Neither takes any room, and Playwright finds a text also with them in it. */
const ZERO = '\u200b';
const ONE = '\u00ad';
const DIGITS = 12;

const keys = [...englishTexts().keys()];

/**
 * Builds the app with an invisible number in front of each text, so that a test can read from the screen which texts
 * are on it. What has none stands in the code, or people have written it.
 * The app is handed out, too, so that its language can be changed on each page.
 */
export function markedTexts(): Plugin {
  return {
    name: 'marked-texts',
    enforce: 'pre',
    transform(code, id) {
      if (id.endsWith('/src/app/main.tsx')) return `${code}\nObject.assign(globalThis, { app });`;
      const moduleName = /\/(\w+)\/assets\/locale\/i18n_en\.json$/.exec(id)?.[1];
      if (!moduleName) return undefined;
      const texts: Record<string, string> = JSON.parse(code);
      for (const [name, text] of Object.entries(texts)) {
        const key = `${moduleName}.${name}`;
        if (!FORMS.includes(key)) texts[name] = markOf(keys.indexOf(key)) + text;
      }
      return JSON.stringify(texts);
    },
  };
}

/** The texts whose marks are in what stands on a screen. */
export function keysIn(words: string): string[] {
  const marks = words.match(new RegExp(`[${ZERO}${ONE}]{${DIGITS}}`, 'g')) ?? [];
  const numbers = marks.map((mark) => [...mark].map((sign) => Number(sign === ONE)).join(''));
  return [...new Set(numbers.map((number) => keys[Number.parseInt(number, 2) / 2] ?? ''))];
}

/** Ends with a zero: where a line breaks after a one, a hyphen would be seen. */
function markOf(number: number): string {
  const digits = (number * 2).toString(2).padStart(DIGITS, '0');
  return digits.replaceAll('0', ZERO).replaceAll('1', ONE);
}

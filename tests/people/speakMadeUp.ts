import type { BrowserContext } from 'playwright';
import { englishTexts, FORMS } from '../support/englishTexts.ts';
import { FOLDER } from './tour.ts';

const SIGN = '\u200b';

/**
 * The phone's language is a made-up one, which comes in the place of German: English, with a sign in front of each text
 * that nobody sees. What shows without it stands in the code. For pictures, the English texts have such signs already.
 */
export async function speakMadeUp(phone: BrowserContext): Promise<void> {
  if (FOLDER) return;
  const language: Record<string, Record<string, string>> = {};
  for (const [key, text] of englishTexts()) {
    const [moduleName = '', name = ''] = key.split('.');
    const sign = FORMS.includes(key) ? '' : SIGN;
    language[moduleName] = { ...language[moduleName], [name]: sign + text };
  }
  const body = `export default ${JSON.stringify(language)}`;
  await phone.route('**/assets/de-*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body }),
  );
  await phone.addInitScript(() =>
    Object.defineProperty(Navigator.prototype, 'language', { get: () => 'de' }),
  );
}

/** Runs in a page. What is only part of a text, like the words between two links, has its sign further ahead. */
export function wordsWithoutSign(): string[] {
  const elements = [
    ...document.querySelectorAll('body *:not([inert], [inert] *, [data-below], [data-below] *)'),
  ];
  return elements
    .filter((element) => element.checkVisibility())
    .filter(({ textContent }) => /\p{L}{2}/u.test(textContent) && !textContent.includes('\u200b'))
    .flatMap(({ childNodes }) => [...childNodes])
    .filter((node) => node instanceof Text)
    .map(({ data }) => data.trim())
    .filter((words) => /\p{L}{2}/u.test(words));
}

/*
 * Loads the app over a slowed network, on a new page for each visit, and takes the middle time for
 * each language. Language and network are set before loading, so they hold for the whole visit.
 */
import type { Browser } from './Browser.ts';
import { middleOf } from './timing.ts';

const SLOW = { megabits: 1.6, delay: 150 };
const ROUNDS = 5;

/** Measures the first visit in English and in another language. */
export async function measureLanguages(
  openPage: () => Promise<Browser>,
  app: string,
): Promise<string[]> {
  const times = { en: [] as number[], de: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const language of ['en', 'de'] as const) {
      const page = await openPage();
      try {
        await page.speak(language);
        await page.useNetwork(SLOW);
        // Waits for a button inside a document whose language begins with the code, so `en-GB`
        // counts as `en`.
        const isThere = `document.querySelector('html[lang^=${language}] button')`;
        await page.load(app, isThere);
        times[language].push(await page.evaluate<number>('performance.now()'));
      } finally {
        await page.close();
      }
    }
  }
  const [english, german] = [middleOf(times.en).toFixed(0), middleOf(times.de).toFixed(0)];
  return [
    `first visit on a slow network, to the first screen: ${english} ms, in German ${german} ms`,
  ];
}

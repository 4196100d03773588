import { mkdirSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { BrowserContext, Page } from 'playwright';
import { englishTexts } from '../support/englishTexts.ts';
import { keysIn } from '../support/markedTexts.ts';
import { cutTexts } from './cutTexts.ts';
import { isStill } from './isStill.ts';
import { translateDialogs } from './translateDialogs.ts';

/**
 * `PAGES=.dev/pages npx vitest run --project people` takes a picture of each page that people come to, and writes down
 * which texts are on it. With `LANGUAGES=de,ar` it also takes one in each of these, and says what is cut there.
 */
export const FOLDER = process.env.PAGES;
const LANGUAGES = process.env.LANGUAGES?.split(',') ?? [];

/** What has been on a picture of this file's tests. */
const known = new Set<string>();
let count = 0;

/** Playwright stops at each page before it goes on. */
export async function takeTour(phone: BrowserContext, testFile: string): Promise<void> {
  if (!FOLDER) return;
  const walk = basename(testFile, '.test.ts');
  mkdirSync(FOLDER, { recursive: true });
  await phone.addInitScript(keepFirstServiceWorker);
  phone.on('page', (page) => {
    const look = () => lookAround(page, walk).catch(() => {}); // the page may be on its way out
    page.addLocatorHandler(page.locator('body'), look, { noWaitAfter: true }).catch(() => {});
  });
}

async function lookAround(page: Page, walk: string): Promise<void> {
  if (!isNew(await page.evaluate(readScreen))) return;
  await page.waitForFunction(isStill);
  const shown = await page.evaluate(readScreen);
  if (!isNew(shown)) return;
  const path = `${FOLDER}/${walk}-${String(++count).padStart(2, '0')}`;
  const facts = {
    seen: keysIn(shown.seen),
    heard: keysIn(shown.heard),
    further: keysIn(shown.further),
    unmarked: shown.unmarked,
  };
  for (const key of [...facts.seen, ...facts.heard]) known.add(key);
  await page.screenshot({ path: `${path}.png` });
  const cut = await seeLanguages(page, path);
  writeFileSync(`${path}.json`, JSON.stringify({ ...facts, cut }, null, 2));
}

/** Returns the texts that are cut in each of the languages, but not in English. */
async function seeLanguages(page: Page, path: string): Promise<Record<string, string[]>> {
  const cut: Record<string, string[]> = {};
  const inEnglish = await page.evaluateHandle(cutTexts);
  for (const language of LANGUAGES) {
    await changeLanguage(page, language);
    const before = await page.evaluateHandle(translateDialogs, [...englishTexts()]);
    const here = await page.evaluateHandle(cutTexts);
    const texts = await page.evaluate(
      ([here, inEnglish]) =>
        here.filter((one) => !inEnglish.includes(one)).map(({ textContent }) => textContent),
      [here, inEnglish] as const,
    );
    if (texts.length) cut[language] = [...new Set(texts)];
    await page.screenshot({ path: `${path}.${language}.jpg`, type: 'jpeg', quality: 60 });
    await before.evaluate((nodes) => {
      for (const [node, words] of nodes) node.data = words;
    });
  }
  if (LANGUAGES.length) await changeLanguage(page, 'en');
  return cut;
}

async function changeLanguage(page: Page, language: string): Promise<void> {
  await page.evaluate(`app.localized.changeLocale('${language}')`);
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
}

function isNew({ seen, heard }: ReturnType<typeof readScreen>): boolean {
  return keysIn(seen + heard).some((key) => !known.has(key));
}

/** What people see, what only screen readers say, what comes further down on the page, and what has no mark. */
function readScreen() {
  const isShown = (element: Element) => {
    const { top, bottom, left, right, width } = element.getBoundingClientRect();
    const isInside = bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
    return isInside && width > 0 && element.checkVisibility();
  };
  const all = [...document.querySelectorAll('body *:not([inert], [inert] *)')];
  const elements = all.filter(isShown);
  const wordsOf = (elements: Element[]) =>
    elements
      .flatMap(({ childNodes }) => [...childNodes])
      .filter((node) => node.nodeType === Node.TEXT_NODE)
      .map(({ textContent }) => textContent ?? '');
  const attribute = (name: string) =>
    elements.map((element) => element.getAttribute(name) ?? '').join('\n');
  const words = wordsOf(elements);
  return {
    seen: `${words.join('\n')}\n${attribute('placeholder')}`,
    heard: ['aria-label', 'alt', 'title', 'aria-description'].map(attribute).join('\n'),
    further: wordsOf(all.filter((element) => !isShown(element))).join('\n'),
    unmarked: words.filter((text) => /\p{L}/u.test(text) && !text.includes('\u200b')),
  };
}

/** Each language has a service worker of its own, and they change faster here than anybody could choose them. */
function keepFirstServiceWorker(): void {
  if (!('serviceWorker' in navigator)) return;
  const { register } = ServiceWorkerContainer.prototype;
  let first: Promise<ServiceWorkerRegistration> | undefined;
  ServiceWorkerContainer.prototype.register = function (...facts) {
    first ??= register.apply(this, facts);
    return first;
  };
}

import { readForm } from './readForm.ts';

/** The cache in which `serviceWorker.js` keeps what another app hands over: a form, as `manifest.webmanifest` names its fields. */
const CACHE = 'shared';

/** In letters. The app says of longer texts that it can't send them. */
const LONGEST_TEXT = 40_000;

export const sharedContent = {
  /** Returns what was just handed over, if this is its path. Otherwise there is neither a text nor a file. */
  async read(path: string): Promise<{ text: string; files: File[] }> {
    const kept = await (await caches.open(CACHE)).match(`/${CACHE}/${encodeURIComponent(path)}`);
    const fields = kept ? await readForm(await kept.blob()) : [];
    const valuesOf = (name: string) =>
      fields.flatMap(([key, value]) => (key === name ? value : []));
    const wordsIn = async (name: string) => {
      const [value = new Blob()] = valuesOf(name);
      return (await value.slice(0, 4 * LONGEST_TEXT).text()).trim().slice(0, LONGEST_TEXT);
    };
    const [title = '', text = '', url = ''] = await Promise.all(
      ['title', 'text', 'url'].map(wordsIn),
    );
    const files = valuesOf('photo').filter(({ size }) => size);
    // Many apps write the address into the text as well, and a page's title says less than its address.
    const words = [text, text.includes(url) ? '' : url].filter(Boolean).join('\n');
    return { text: words || (files.length ? '' : title), files };
  },

  async forget(): Promise<void> {
    await caches.delete(CACHE);
  },
};

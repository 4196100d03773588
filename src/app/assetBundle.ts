import type { AssetBundle } from '../platform/AssetBundle.ts';

/** These texts come with the code: the first screen doesn't wait. Other languages fall back to English. */
const forFirstScreen = import.meta.glob('../{vl_common,vl_login}/assets/locale/i18n_en.json', {
  import: 'default',
  eager: true,
});
const others = import.meta.glob(
  [
    '../*/assets/locale/i18n_en.json',
    '!../{vl_common,vl_login}/assets/locale/i18n_en.json',
    '../vl_localizable/languages/*.json',
  ],
  { import: 'default' },
);
const loaders = new Map<string, () => unknown>(
  Object.entries(others).map(([path, load]) => [nameOf(path), load]),
);
haveAtHand(forFirstScreen);

/** Adds files of texts that have come with the code, and need not be fetched any more. */
export function haveAtHand(files: Record<string, unknown>): void {
  for (const [path, file] of Object.entries(files)) loaders.set(nameOf(path), () => file);
}

/** The texts as the bundler finds them; each file is fetched when it is first needed. */
export const assetBundle: AssetBundle = {
  paths: [...loaders.keys()],
  async load(path) {
    const load = loaders.get(path);
    if (!load) throw new Error(`There is no ${path}`);
    return load();
  },
};

function nameOf(path: string): string {
  return path.replace('../', '');
}

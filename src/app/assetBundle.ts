import type { AssetBundle } from '../platform/AssetBundle.ts';

/** The first screen does not wait for these: every other language falls back to English. */
const atHand = import.meta.glob('../{vl_common,vl_login}/assets/locale/i18n_en.json', {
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
const loaders = new Map<string, () => unknown>([
  ...Object.entries(atHand).map(([path, file]) => [nameOf(path), () => file] as const),
  ...Object.entries(others).map(([path, load]) => [nameOf(path), load] as const),
]);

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

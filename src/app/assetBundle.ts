import type { AssetBundle } from '../platform/AssetBundle.ts';

const files = import.meta.glob('../*/assets/locale/*.json', { import: 'default' });
const loaders = new Map(
  Object.entries(files).map(([path, load]) => [path.replace('../', ''), load]),
);

/** The modules' files as the bundler finds them; each is fetched when it is first needed. */
export const assetBundle: AssetBundle = {
  paths: [...loaders.keys()],
  async load(path) {
    const load = loaders.get(path);
    if (!load) throw new Error(`There is no ${path}`);
    return load();
  },
};

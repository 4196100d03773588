import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map(
  (path) => `src/${path}`,
);

/** `--reporter verbose` lists the texts that no code uses. */
test('every text has its English words', async ({ annotate }) => {
  const code = files
    .filter((path) => /(?<!\.test)\.tsx?$/.test(path))
    .map(read)
    .join('\n');
  const used = new Set(code.match(/(?<=['"`])vl_\w+\.[\w$]+/g));
  const written = new Set(
    files
      .filter((path) => path.endsWith('/assets/locale/i18n_en.json'))
      .flatMap((path) => {
        const moduleName = path.split('/')[1];
        return Object.keys(JSON.parse(read(path))).map((name) => `${moduleName}.${name}`);
      }),
  );
  expect([...used].filter((key) => !written.has(key))).toEqual([]);
  await annotate(`Not used: ${[...written].filter((key) => !used.has(key)).join(', ')}`);
});

test('people never read what code says about a failure', () => {
  const screens = files.filter((path) =>
    /^src\/(app|vl_(?!common\/login)).*(?<!\.test)\.tsx?$/.test(path),
  );
  const isShown = /\b(error|failure|reason|cause)\??\.message\b|\bmessageOf\b|new Error\(text\(/;
  expect(screens.filter((path) => isShown.test(read(path)))).toEqual([]);
});

function read(path: string): string {
  return readFileSync(path, 'utf8');
}

import { existsSync, readdirSync, readFileSync } from 'node:fs';

/** How names and numbers are written. What tests put in front of a text would become part of them. */
export const FORMS = ['vl_common.digits', 'vl_login.full_name'];

/** All texts of the app, by module and name: `vl_common.ok`. */
export function englishTexts(): Map<string, string> {
  const files = readdirSync('src')
    .map((name) => [name, `src/${name}/assets/locale/i18n_en.json`] as const)
    .filter(([, path]) => existsSync(path))
    .map(([name, path]) => [name, JSON.parse(readFileSync(path, 'utf8'))] as const);
  return flatTexts(Object.fromEntries(files));
}

export function flatTexts(modules: Record<string, Record<string, string>>): Map<string, string> {
  return new Map(
    Object.entries(modules).flatMap(([moduleName, texts]) =>
      Object.entries(texts).map(([name, text]) => [`${moduleName}.${name}`, text] as const),
    ),
  );
}

import { expect, onTestFinished, test, vi } from 'vitest';
import { memoryPreferences } from '../../tests/support/memoryPreferences.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { Localized } from './Localized.ts';

const GERMAN = 'vl_localizable/languages/de.json';
const ARABIC = 'vl_localizable/languages/ar.json';

const FILES: Record<string, unknown> = {
  'vl_common/assets/locale/i18n_en.json': {
    ok: 'OK',
    back: 'Back',
    invited: `\${name} invited {name} to \${circle}`,
    failed: `That didn’t work. \${reason}`,
    number: `\${number}`,
  },
  'vl_chat/assets/locale/i18n_en.json': { send: 'Send' },
  [GERMAN]: { vl_common: { ok: 'In Ordnung' }, vl_chat: { send: 'Senden' } },
  [ARABIC]: { vl_common: { ok: 'حسنًا', digits: '٠١٢٣٤٥٦٧٨٩' } },
};

interface Options {
  language?: string;
  stored?: Map<string, string>;
  load?: (path: string) => Promise<unknown>;
}

async function start({ language = 'en', stored, load }: Options = {}) {
  const assets = { paths: Object.keys(FILES), load: load ?? (async (path) => FILES[path]) };
  const localized = new Localized(new VLCacheManager(memoryPreferences(stored)), assets, language);
  await localized.init();
  for (const moduleName of ['vl_common', 'vl_chat', 'vl_call']) {
    await localized.registerLocale(moduleName);
  }
  return localized;
}

test('the choice outlives a restart, and what it lacks is shown in English', async () => {
  const stored = new Map<string, string>();
  const first = await start({ stored, language: 'ar' });
  expect(first.text('vl_common.ok')).toBe('حسنًا');
  expect(first.getTextDirectionForLang()).toBe('rtl');
  await first.changeLocale('de');
  expect(first.text('vl_chat.send')).toBe('Senden');

  const restarted = await start({ stored, language: 'ar' });
  expect(restarted.localeNotifier.value).toBe('de');
  expect(restarted.getTextDirectionForLang()).toBe('ltr');
  expect(restarted.text('vl_common.back')).toBe('Back');
  await restarted.changeLocale('en');
  expect(restarted.text('vl_common.ok')).toBe('OK');
});

test('until somebody chooses, the device’s language holds, also when it changes', async () => {
  const stored = new Map<string, string>();
  for (const language of ['de', 'ar', 'en'])
    expect((await start({ stored, language })).localeNotifier.value).toBe(language);
});

test('a device whose language has no texts gets English', async () => {
  for (const language of ['he', 'fa', '']) {
    expect((await start({ language })).localeNotifier.value).toBe('en');
  }
});

test.each(['vl_common.nothing', 'vl_common.constructor', 'vl_common', 'vl_home.ok', ''])(
  'a missing text says so: %j',
  async (key) => {
    expect((await start()).text(key)).toBe(`** EN ${key} not found EN`);
  },
);

test('placeholders are filled everywhere, with whatever people are called', async () => {
  const { text } = await start();
  expect(text('vl_common.invited', { name: '$& {circle}', circle: 'Family' })).toBe(
    '$& {circle} invited $& {circle} to Family',
  );
  expect(text('vl_common.failed', { reason: 'Try again.' })).toBe('That didn’t work. Try again.');
  expect(text('vl_common.failed')).toBe('That didn’t work.');
});

test('a name stands by itself in a sentence that runs the other way', async () => {
  const { text } = await start();
  expect(text('vl_common.invited', { name: 'نور!', circle: 'Family' })).toBe(
    '\u2068نور!\u2069 invited \u2068نور!\u2069 to Family',
  );
});

test('numbers have the digits of the language, and names and addresses their own', async () => {
  const { text } = await start({ language: 'ar' });
  expect(text('vl_common.number', { number: '14:05' })).toContain('١٤:٠٥');
  expect(text('vl_common.number', { number: 'Anna 2' })).toBe('Anna 2');
  expect((await start()).text('vl_common.number', { number: '14:05' })).toBe('14:05');
});

test('after two quick changes the last language holds', async () => {
  const arrive = new Map<string, () => void>();
  const localized = await start({
    load: (path) =>
      path.endsWith('en.json')
        ? Promise.resolve(FILES[path])
        : new Promise((resolve) => arrive.set(path, () => resolve(FILES[path]))),
  });
  const shown: string[] = [];
  localized.localeNotifier.subscribe(() => shown.push(localized.text('vl_common.ok')));
  const changes = [localized.changeLocale('de'), localized.changeLocale('ar')];
  arrive.get(ARABIC)?.();
  arrive.get(GERMAN)?.();
  await Promise.all(changes);
  expect(shown).toEqual(['حسنًا']);
  expect(localized.getTextDirectionForLang()).toBe('rtl');
});

test('a language that cannot be loaded is not chosen, unless it works the next time', async () => {
  const stored = new Map<string, string>();
  let isOnline = false;
  const localized = await start({
    stored,
    load: async (path) => {
      if (path === GERMAN && !isOnline) throw new Error('Not there');
      return FILES[path];
    },
  });
  await localized.changeLocale('ar');
  await expect(localized.changeLocale('de')).rejects.toThrow('Not there');
  expect(localized.text('vl_common.ok')).toBe('حسنًا');
  expect((await start({ stored })).localeNotifier.value).toBe('ar');
  isOnline = true;
  await localized.changeLocale('de');
  expect(localized.text('vl_chat.send')).toBe('Senden');
});

test('the choice has not lapsed after a year', async () => {
  const stored = new Map<string, string>();
  await (await start({ stored })).changeLocale('de');
  vi.useFakeTimers({ now: Date.now() + 365 * 24 * 60 * 60 * 1000 });
  onTestFinished(() => void vi.useRealTimers());
  expect((await start({ stored })).localeNotifier.value).toBe('de');
});

test('the start goes on in English when the texts are not there', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const localized = await start({
    language: 'ar',
    load: async (path) => {
      if (path === ARABIC) throw new Error('Not there');
      return FILES[path];
    },
  });
  expect(localized.text('vl_common.ok')).toBe('OK');
  expect(localized.getTextDirectionForLang()).toBe('ltr');
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

import type { AssetBundle } from '../platform/AssetBundle.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { isolate } from './isolate.ts';
import { type LocaleType, localeTags } from './localeTags.ts';

const SETTING = 'userLanguage';

type Texts = Record<string, string>;

/** Every visible text, in the language that was chosen. What a translation lacks is shown in English. */
export class Localized {
  /** Those that have texts. */
  readonly supportedLocales: LocaleType[];
  /** Changes once the texts of the new language are there. */
  readonly localeNotifier: ValueNotifier<LocaleType>;

  /** The language chosen last; its texts may still be on their way. */
  private wanted: LocaleType;
  private readonly moduleNames = new Set<string>();
  private readonly texts = new Map<string, Texts>();

  constructor(
    private readonly cache: VLCacheManager,
    private readonly assets: AssetBundle,
    deviceLanguage: string,
  ) {
    this.supportedLocales = (Object.keys(localeTags) as LocaleType[]).filter((locale) =>
      assets.paths.some((path) => path.endsWith(fileOf('', locale))),
    );
    this.wanted = this.getLocaleTypeByString(cache.getForeverData(SETTING, deviceLanguage));
    this.localeNotifier = new ValueNotifier(this.wanted);
  }

  /** English for a language without texts. */
  getLocaleTypeByString(code: unknown): LocaleType {
    return this.supportedLocales.find((locale) => locale === code) ?? 'en';
  }

  getTextDirectionForLang(): 'ltr' | 'rtl' {
    return ['ar', 'fa'].includes(this.localeNotifier.value) ? 'rtl' : 'ltr';
  }

  /** Texts that cannot be loaded are shown in English. */
  async registerLocale(moduleName: string): Promise<void> {
    this.moduleNames.add(moduleName);
    const locales = new Set<LocaleType>(['en', this.localeNotifier.value, this.wanted]);
    const loading = [...locales].map((locale) =>
      this.load(moduleName, locale).catch((error) =>
        console.error(`The texts of ${moduleName} could not be loaded:`, error),
      ),
    );
    await Promise.all(loading);
  }

  /**
   * The old language stays until the texts of the new one are there. Fails when they cannot be loaded: then nothing has
   * changed. After two quick changes only the last one counts.
   */
  async changeLocale(locale: LocaleType): Promise<void> {
    this.wanted = locale;
    try {
      await Promise.all([...this.moduleNames].map((moduleName) => this.load(moduleName, locale)));
    } catch (error) {
      if (this.wanted !== locale) return;
      this.wanted = this.localeNotifier.value;
      throw error;
    }
    if (this.wanted !== locale) return;
    this.localeNotifier.value = locale;
    void this.cache.saveForeverData(SETTING, locale);
  }

  /**
   * `text('vl_common.ok')`. Components use `useText`, which follows a change of the language.
   * The values fill the placeholders; one without a value vanishes.
   */
  readonly text = (key: string, values: Record<string, string> = {}): string => {
    const text = this.find(this.localeNotifier.value, key) ?? this.find('en', key);
    return text === undefined ? `** EN ${key} not found EN` : fill(text, values);
  };

  private find(locale: LocaleType, key: string): string | undefined {
    const [moduleName = '', name = ''] = key.split('.');
    const texts = this.texts.get(fileOf(moduleName, locale)) ?? {};
    // hasOwn: a key such as "constructor" is missing, not a function
    return Object.hasOwn(texts, name) ? texts[name] : undefined;
  }

  private async load(moduleName: string, locale: LocaleType): Promise<void> {
    const path = fileOf(moduleName, locale);
    if (this.texts.has(path) || !this.assets.paths.includes(path)) return;
    this.texts.set(path, (await this.assets.load(path)) as Texts);
  }
}

function fileOf(moduleName: string, locale: LocaleType): string {
  return `${moduleName}/assets/locale/i18n_${locale}.json`;
}

function fill(text: string, values: Record<string, string>): string {
  let isComplete = true;
  const filled = text.replace(/\$?\{(\w+)\}/g, (_, name: string) => {
    isComplete &&= name in values;
    const value = values[name];
    return value ? isolate(value, text) : '';
  });
  return isComplete ? filled : filled.trim();
}

import type { AssetBundle } from '../platform/AssetBundle.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { isolate } from './isolate.ts';
import { type LocaleType, localeTags } from './localeTags.ts';

const SETTING = 'userLanguage';

type Texts = Record<string, string>;
/** Texts, by the name of their module. */
type ModuleTexts = Record<string, Texts>;

/** Every visible text, in the language that was chosen. What a translation lacks is shown in English. */
export class Localized {
  /** The languages that have texts. */
  readonly supportedLocales: LocaleType[];
  /** English, until the texts of another language are there. */
  readonly localeNotifier = new ValueNotifier<LocaleType>('en');

  /** The language chosen last; its texts may still be on their way. */
  private wanted: LocaleType;
  private readonly english: ModuleTexts = {};
  private translated: ModuleTexts = {};

  constructor(
    private readonly cache: VLCacheManager,
    private readonly assets: AssetBundle,
    deviceLanguage: string,
  ) {
    this.supportedLocales = (Object.keys(localeTags) as LocaleType[]).filter(
      (locale) => locale === 'en' || assets.paths.includes(fileOf(locale)),
    );
    this.wanted = this.getLocaleTypeByString(cache.getForeverData(SETTING, deviceLanguage));
  }

  /** Loads the language that was chosen last, or else the device's. If that fails, English stays. */
  async init(): Promise<void> {
    await this.show(this.wanted).catch((error) =>
      console.error('The language could not be loaded:', error),
    );
  }

  /** Returns English for a language without texts. */
  getLocaleTypeByString(code: unknown): LocaleType {
    return this.supportedLocales.find((locale) => locale === code) ?? 'en';
  }

  getTextDirectionForLang(): 'ltr' | 'rtl' {
    return ['ar', 'fa'].includes(this.localeNotifier.value) ? 'rtl' : 'ltr';
  }

  /** Loads the English texts of a module: those of other languages come for all modules at once. */
  async registerLocale(moduleName: string): Promise<void> {
    const path = `${moduleName}/assets/locale/i18n_en.json`;
    if (this.english[moduleName] || !this.assets.paths.includes(path)) return;
    try {
      this.english[moduleName] = (await this.assets.load(path)) as Texts;
    } catch (error) {
      console.error(`The texts of ${moduleName} could not be loaded:`, error);
    }
  }

  /**
   * Changes the language once the texts of the new one are there. Fails when they cannot be loaded: then nothing has
   * changed. After two quick changes only the last one counts.
   */
  async changeLocale(locale: LocaleType): Promise<void> {
    if (await this.show(locale)) void this.cache.saveForeverData(SETTING, locale);
  }

  /**
   * `text('vl_common.ok')`. Components use `useText`, which follows a change of the language.
   * The values fill the placeholders; one without a value vanishes.
   */
  readonly text = (key: string, values: Record<string, string> = {}): string => {
    const text = this.find(key);
    if (text === undefined) return `** EN ${key} not found EN`;
    return fill(text, values, this.find('vl_common.digits'));
  };

  private find(key: string): string | undefined {
    return find(this.translated, key) ?? find(this.english, key);
  }

  /** Returns whether the language is still wanted once its texts are there. */
  private async show(locale: LocaleType): Promise<boolean> {
    this.wanted = locale;
    try {
      const texts = locale === 'en' ? {} : await this.assets.load(fileOf(locale));
      if (this.wanted !== locale) return false;
      this.translated = texts as ModuleTexts;
      this.localeNotifier.value = locale;
      return true;
    } catch (error) {
      if (this.wanted !== locale) return false;
      this.wanted = this.localeNotifier.value;
      throw error;
    }
  }
}

/** Returns the path of the file with the texts of all modules. */
function fileOf(locale: LocaleType): string {
  return `vl_localizable/languages/${locale}.json`;
}

function find(texts: ModuleTexts, key: string): string | undefined {
  const [moduleName = '', name = ''] = key.split('.');
  const ofModule = texts[moduleName] ?? {};
  // hasOwn: a key such as "constructor" is missing, not a function
  return Object.hasOwn(ofModule, name) ? ofModule[name] : undefined;
}

function fill(text: string, values: Record<string, string>, digits = ''): string {
  let isComplete = true;
  const filled = text.replace(/\$?\{(\w+)\}/g, (_, name: string) => {
    isComplete &&= name in values;
    const value = values[name];
    return value ? isolate(inDigits(value, digits), text) : '';
  });
  return isComplete ? filled : filled.trim();
}

/** Returns counts and times in the language's digits, like "۱۴:۰۵". Names and addresses, which have letters, stay. */
function inDigits(value: string, digits: string): string {
  if (/\p{L}/u.test(value)) return value;
  return value.replace(/\d/g, (digit) => digits[Number(digit)] ?? digit);
}

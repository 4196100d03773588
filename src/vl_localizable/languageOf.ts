/** Returns a device's language by the code that names the files: its tag may be `zh-HK`, which writes like `zh-TW`. */
export function languageOf(tag: string): string {
  // A Linux without a language says `C` or `en-US@posix`, which are no tags.
  const [spoken = 'en'] = tag.match(/^[a-z]{2,3}(-\w+)*/i) ?? [];
  const { language, script } = new Intl.Locale(spoken).maximize();
  return language === 'zh' && script === 'Hant' ? 'zh_tw' : language;
}

/** Which language a device speaks, by the code that names the files: its tag may be `zh-HK`, which writes like `zh-TW`. */
export function languageOf(tag: string): string {
  const spoken = tag.replace(/@.*/, ''); // a Linux without a language says `en-US@posix`, which is no tag
  const { language, script } = new Intl.Locale(spoken).maximize();
  return language === 'zh' && script === 'Hant' ? 'zh_tw' : language;
}

import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import type { LocaleType } from '../../vl_localizable/localeTags.ts';
import { languageNames } from './languageNames.ts';

/** The same in all languages, or people would look for theirs in another place each time. */
const { compare } = new Intl.Collator('en');
const byName = (one: LocaleType, other: LocaleType) =>
  compare(languageNames[one], languageNames[other]);

/** The tick moves once the texts of the new language are there. */
export function LanguageSettingsPage() {
  const text = useText();
  const { localized, overlays } = useApp();

  async function choose(locale: LocaleType) {
    try {
      await localized.changeLocale(locale);
    } catch (error) {
      console.error(error);
      CommonToast.show(overlays, text('vl_usercenter.language_not_loaded'));
    }
  }

  const items = localized.supportedLocales.toSorted(byName).map((locale) => ({
    kind: 'selected' as const,
    title: languageNames[locale],
    value: locale,
    selected$: localized.localeNotifier,
    onTap: () => void choose(locale),
  }));
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.language')} />}>
      <KnSectionListView items={[{ items }]} opensAtChosen />
    </KnScaffold>
  );
}

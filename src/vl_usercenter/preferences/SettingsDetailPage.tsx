import type { ReactNode } from 'react';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { getFormattedTextSize } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { FontSizeSettingsPage } from './FontSizeSettingsPage.tsx';
import { LanguageSettingsPage } from './LanguageSettingsPage.tsx';
import { languageNames } from './languageNames.ts';
import { ThemeSettingsPage } from './ThemeSettingsPage.tsx';
import { useThemeNames } from './useThemeNames.ts';

/** Theme, language and text size: each row shows what is chosen, and leads to the choice. */
export function SettingsDetailPage() {
  const text = useText();
  const { localized, navigator, themeManager } = useApp();
  const themeNames = useThemeNames();
  const style = useNotifier(themeManager.styleNotifier);
  const language = useNotifier(localized.localeNotifier);
  const size = getFormattedTextSize(useNotifier(themeManager.textScaleFactorNotifier));

  const choice = (value: string, page: ReactNode) => ({
    kind: 'custom' as const,
    trailing: <KnText.labelLarge textAlign="end">{value}</KnText.labelLarge>,
    leadsOn: true,
    onTap: () => void navigator.pushPage(page),
  });
  const languageRow: ListViewItem = {
    icon: 'icon_setting_lang',
    title: text('vl_usercenter.language'),
    ...choice(languageNames[language], <LanguageSettingsPage />),
  };
  const items: ListViewItem[] = [
    {
      icon: 'icon_setting_theme',
      title: text('vl_usercenter.theme'),
      ...choice(themeNames[style], <ThemeSettingsPage />),
    },
    ...(localized.supportedLocales.length > 1 ? [languageRow] : []),
    {
      icon: 'icon_setting_textsize',
      title: text('vl_usercenter.text_size'),
      ...choice(text('vl_common.number', { number: size }), <FontSizeSettingsPage />),
    },
  ];
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.preferences')} />}>
      <KnSectionListView items={[{ items }]} />
    </KnScaffold>
  );
}

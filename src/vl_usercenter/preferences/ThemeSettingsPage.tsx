import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { ThemeStyle } from '../../vl_theme/ThemeManager.ts';
import { useThemeNames } from './useThemeNames.ts';

export function ThemeSettingsPage() {
  const text = useText();
  const { themeManager } = useApp();
  const names = useThemeNames();
  const items = Object.values(ThemeStyle).map((style) => ({
    kind: 'selected' as const,
    title: names[style],
    value: style,
    selected$: themeManager.styleNotifier,
    onTap: () => themeManager.changeTheme(style),
  }));
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.theme')} />}>
      <KnSectionListView items={[{ items }]} />
    </KnScaffold>
  );
}

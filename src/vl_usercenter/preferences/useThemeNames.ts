import { useSyncExternalStore } from 'react';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ThemeStyle } from '../../vl_theme/ThemeManager.ts';

const darkness = matchMedia('(prefers-color-scheme: dark)');

/** What people read for each theme. The automatic one says what it is just now, and follows the device. */
export function useThemeNames(): Record<ThemeStyle, string> {
  const text = useText();
  const isDeviceDark = useSyncExternalStore(followDevice, () => darkness.matches);
  const light = text('vl_usercenter.theme_color_light');
  const dark = text('vl_usercenter.theme_color_dart');
  const theme = isDeviceDark ? dark : light;
  return { system: text('vl_usercenter.theme_color_default', { theme }), light, dark };
}

function followDevice(listener: () => void): () => void {
  darkness.addEventListener('change', listener);
  return () => darkness.removeEventListener('change', listener);
}

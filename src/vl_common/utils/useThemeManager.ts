import { createContext, useContext } from 'react';
import type { ThemeManager } from '../../vl_theme/ThemeManager.ts';

export const ThemeManagerContext = createContext<ThemeManager | undefined>(undefined);

/** For the settings. All others are drawn in tokens, which follow the theme by themselves. */
export function useThemeManager(): ThemeManager {
  const themeManager = useContext(ThemeManagerContext);
  if (!themeManager) throw new Error('There is no ThemeManagerContext around this component');
  return themeManager;
}

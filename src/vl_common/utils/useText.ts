import { createContext, useContext } from 'react';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { useNotifier } from './useNotifier.ts';

export const LocalizedContext = createContext<Localized | undefined>(undefined);

export function useLocalized(): Localized {
  const localized = useContext(LocalizedContext);
  if (!localized) throw new Error('There is no LocalizedContext around this component');
  return localized;
}

/** `const text = useText();`, then `text('vl_common.ok')`. */
export function useText(): Localized['text'] {
  const localized = useLocalized();
  useNotifier(localized.localeNotifier);
  return localized.text;
}

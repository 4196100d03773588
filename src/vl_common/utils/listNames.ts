import { isolate } from '../../vl_localizable/isolate.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';

/** "Ann, Bob", with the comma of the user's language. */
export function listNames(names: readonly string[], text: Localized['text']): string {
  const all = names.join('');
  const comma = text('vl_common.comma', { first: '', second: '' });
  return names.map((name) => isolate(name, all)).join(comma);
}

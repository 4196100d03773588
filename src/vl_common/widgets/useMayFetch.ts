import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { useNotifier } from '../utils/useNotifier.ts';

const noStrangers = new ValueNotifier<ReadonlySet<string>>(new Set());

/**
 * Returns whether a file may be fetched without a tap, when `owner` has chosen where it lies: its server learns who looks at
 * it, and when. All photos, films and voices that appear by themselves ask here.
 */
export function useMayFetch(owner: string, core: ChatCoreManager | undefined): boolean {
  return !useNotifier(core?.groups.strangers ?? noStrangers).has(owner);
}

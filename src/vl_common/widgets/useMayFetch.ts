import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { mayFetch, type SentFile } from '../files/mayFetch.ts';
import { useNotifier } from '../utils/useNotifier.ts';

const noStrangers = new ValueNotifier<ReadonlySet<string>>(new Set());

/**
 * Returns whether somebody's profile picture may be fetched: they have chosen where it lies, and its server learns who looks
 * at it, and when.
 */
export function useMayFetch(owner: string, core: ChatCoreManager | undefined): boolean {
  return !useNotifier(core?.groups.strangers ?? noStrangers).has(owner);
}

/** Returns whether a photo, film or voice in a chat may be fetched without a tap. */
export function useMayFetchFile(
  file: Omit<SentFile, 'hasWritten'>,
  hasWritten: ValueNotifier<boolean>,
  core: ChatCoreManager,
): boolean {
  useNotifier(core.groups.strangers);
  useNotifier(core.account.getUserNotifier(file.sender));
  return mayFetch({ ...file, hasWritten: useNotifier(hasWritten) }, core);
}

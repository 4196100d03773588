import type { Localized } from '../../vl_localizable/Localized.ts';

/** What people can do something about, by the failure's name. */
const TEXTS: Record<string, string> = {
  ChatInTheWayError: 'vl_common.chat_in_the_way',
  DiskFullError: 'vl_common.device_is_full',
  ForeignKeyError: 'vl_common.key_is_wrong',
  GroupInTheWayError: 'vl_common.group_in_the_way',
};

/** What people read when something has failed. What no text is for goes to the console, too. */
export function explainFailure(error: unknown, text: Localized['text']): string {
  const key = error instanceof Error && TEXTS[error.name];
  if (key) return text(key, { words: error.message });
  console.error(error);
  return text('vl_common.something_failed');
}

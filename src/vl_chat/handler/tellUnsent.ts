import type { NoticeKind } from '../../chatcore/chat/messages/noticeContent.ts';
import type { ChatParts } from './ChatParts.ts';

/** Says in the chat which of the chosen files are not sent: a dialog would interrupt whoever has begun to write. */
export async function tellUnsent(
  kind: NoticeKind,
  files: readonly Blob[],
  { sender }: ChatParts,
): Promise<void> {
  const names = files.map((file) => (file instanceof File ? file.name : ''));
  if (names.length) await sender.addNotice({ kind, files: names });
}

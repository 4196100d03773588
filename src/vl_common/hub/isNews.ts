import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';

/** Whether a message makes its chat unread. Lines about invitations do, although this device has written them. */
export function isNews({ decryptContent, read, sender, type }: MessageDBISAR, me: string): boolean {
  if (sender !== me) return !read;
  const kind = type === MessageType.system && noticeContent.read(decryptContent)?.kind;
  return kind === 'invitedToChat' || kind === 'invitedToGroup';
}

import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { contentOf, readableText, shownTypeOf } from './contentOf.ts';
import type { CustomMessage } from './customMessage.ts';
import { type CustomMessageType, messageKinds } from './messageKinds.ts';
import { personIn } from './personIn.ts';

type Text = Localized['text'];
type WrittenContent = Exclude<ReturnType<typeof contentOf>, { type: 'system' }>;

/**
 * Returns a message in one line, for the list of chats. A notice stays as it is stored: the list finds its words itself,
 * with the newest names.
 */
export function sessionMessageText(message: MessageDBISAR, text: Text): string {
  const { decryptContent: content } = message;
  switch (shownTypeOf(message)) {
    case 'system':
      return content;
    case 'text':
      return textPreview(readableText(content), text);
    case 'file':
    case 'encryptedFile':
      return text('vl_common.message_type_file');
    default: {
      const shown = contentOf(message);
      return shown.type === 'system' ? content : messagePreviewText(shown, text);
    }
  }
}

/** Returns the same for a message on the screen. */
export function messagePreviewText(message: WrittenContent, text: Text): string {
  if (message.type === 'text') return textPreview(message.text, text);
  return previewOf(message.metadata as CustomMessage, text);
}

function previewOf<Type extends CustomMessageType>(
  { type, content }: CustomMessage<Type>,
  text: Text,
): string {
  return messageKinds[type].preview(content, text);
}

/** A link to a person is drawn with their name. */
function textPreview(written: string, text: Text): string {
  return personIn(written)
    ? text('vl_common.message_type_template', { title: `nostr:${written}` })
    : written;
}

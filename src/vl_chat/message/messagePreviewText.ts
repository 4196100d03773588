import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { stringtoMessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { contentOf, readableText } from './contentOf.ts';
import { type CustomMessage, CustomMessageType } from './customMessage.ts';
import { getSystemMessageText } from './getSystemMessageText.ts';

type Text = Localized['text'];

/** A message in one line, for the list of chats. */
export function sessionMessageText(message: MessageDBISAR, text: Text): string {
  const { decryptContent: content } = message;
  switch (stringtoMessageType(message.type)) {
    case 'text':
      return readableText(content);
    case 'audio':
    case 'encryptedAudio':
      return text('vl_common.message_type_audio');
    case 'file':
    case 'encryptedFile':
      return text('vl_common.message_type_file');
    case 'template':
    case 'call': {
      const shown = contentOf(message);
      if (shown.type !== 'custom') return text('vl_common.message_type_unknown');
      return messagePreviewText(shown, text);
    }
    default:
      return messagePreviewText(contentOf(message), text);
  }
}

/** The same for a message on the screen. */
export function messagePreviewText(message: ReturnType<typeof contentOf>, text: Text): string {
  if (message.type === 'text') return message.text;
  if (message.type === 'system') return getSystemMessageText(String(message.metadata.text), text);
  const { type, content } = message.metadata as CustomMessage;
  switch (type) {
    case CustomMessageType.call:
      return `[${text(content.type === 'audio' ? 'vl_chat.voice_call' : 'vl_chat.video_call')}]`;
    case CustomMessageType.template:
      return text('vl_common.message_type_template') + content.title;
    case CustomMessageType.note:
      return content.sourceScheme || text('vl_common.message_type_template').trim();
    case CustomMessageType.imageSending:
      return text('vl_common.message_type_image');
    case CustomMessageType.video:
      return text('vl_common.message_type_video');
  }
}

/** "Ann: On my way". */
export function replyDisplayContent(message: UIMessage, text: Text): string {
  const name = getUserShowName(message.author.profileRecord.value);
  return `${name}: ${messagePreviewText(message, text)}`;
}

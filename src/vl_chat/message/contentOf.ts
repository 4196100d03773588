import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType, stringtoMessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { isImageBase64 } from '../../chatcore/chat/messages/typeOfLink.ts';
import { readPreviewData } from '../../vl_chat_ui/models/PreviewData.ts';
import type {
  UICustomMessage,
  UISystemMessage,
  UITextMessage,
} from '../../vl_chat_ui/models/UIMessage.ts';
import { LOCKED_VOICE } from '../../vl_common/files/Voices.ts';
import {
  type CustomMessage,
  callMessage,
  customMessage,
  parseCustomMessage,
  readObject,
  unknownMessage,
} from './customMessage.ts';
import { CustomMessageType, messageKinds } from './messageKinds.ts';

type Content =
  | Pick<UITextMessage, 'type' | 'text' | 'previewData'>
  | Pick<UICustomMessage, 'type' | 'metadata' | 'viewWithoutBubble'>
  | Pick<UISystemMessage, 'type' | 'metadata'>;

/** Returns what people see of a stored message, whatever is in it. */
export function contentOf(message: MessageDBISAR): Content {
  const { decryptContent: content } = message;
  const type = shownTypeOf(message);
  switch (type) {
    case 'text':
      return {
        type: 'text',
        text: readableText(content),
        previewData: readPreviewData(message.previewData),
      };
    case 'template':
      // Only messages that were written here and have not been sent have no event.
      return custom(parseCustomMessage(content, !message.plaintEvent));
    case 'call':
      return custom(callMessage(content));
    case 'system':
      return { type: 'system', metadata: { text: content } };
    default:
      return custom(fileMessage(message, type));
  }
}

/**
 * Returns the type as which a message is shown. A picture, film or song that has no key is only a link: if it were loaded,
 * its server would learn who looks at it, and when.
 */
export function shownTypeOf(message: MessageDBISAR): MessageType {
  const { decryptContent, decryptSecret } = message;
  const type = stringtoMessageType(message.type);
  const isOpenFile = Object.values(messageKinds).some(({ file }) => file?.openType === type);
  const isLink = isOpenFile && !decryptSecret && !isImageBase64(decryptContent);
  return isLink ? MessageType.text : type;
}

/** Some older clients wrapped their texts: `{"content": "Hello"}`. */
export function readableText(text: string): string {
  const wrapped = readObject(text);
  const isWrapper = wrapped && Object.keys(wrapped).length === 1;
  return isWrapper && typeof wrapped.content === 'string' ? wrapped.content : text;
}

function custom(metadata: CustomMessage = unknownMessage): Content {
  const link = openLinkOf(metadata);
  if (link) return { type: 'text', text: link };
  const viewWithoutBubble = !messageKinds[metadata.type].hasBubble;
  return { type: 'custom', metadata, viewWithoutBubble };
}

/** For a message that is stored as the link to its file. */
function fileMessage(message: MessageDBISAR, type: MessageType): CustomMessage | undefined {
  const kind = Object.values(CustomMessageType).find((kind) => {
    const { file } = messageKinds[kind];
    return file?.type === type || file?.openType === type;
  });
  if (!kind) return undefined;
  const { decryptContent: url, decryptSecret: encrypted, decryptNonce: encryptedNonce } = message;
  const isLockedVoice = message.tags.includes(`["file-type","${LOCKED_VOICE}"]`);
  const mimeType = isLockedVoice ? LOCKED_VOICE : '';
  const { seconds } = message;
  return customMessage(kind, { url, encrypted, encryptedNonce, mimeType, seconds });
}

/** Returns the link of a photo, film or voice that is neither locked nor in the message itself. */
function openLinkOf({ content }: CustomMessage): string {
  if (!('encrypted' in content)) return '';
  const { url, encrypted } = content;
  return encrypted || isImageBase64(url) ? '' : url;
}

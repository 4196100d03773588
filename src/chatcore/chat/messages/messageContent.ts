/** How the content of a message is written in events and in records. */
import { isLightningInvoice } from '../../moment/lightningInvoice.ts';
import type { MessageDBISAR } from './MessageDBISAR.ts';
import { type MessageType, readMessageType } from './MessageType.ts';
import { typeOfLink } from './typeOfLink.ts';

/** What a content says about its message. */
type DecodedContent = Pick<MessageDBISAR, 'type' | 'decryptContent' | 'decryptSecret'>;

/** What other clients show of such messages: they know nothing of `subContent`. */
const visibleTexts: Partial<Record<MessageType, string>> = {
  call: "[You've received a call via Varlo!]",
  file: "[You've received a file via Varlo!]",
  template: "[You've received a template via Varlo!]",
};
const typesWithSubContent: MessageType[] = ['file', 'template', 'system', 'call'];

export function decodeContent(text: string): DecodedContent {
  const decryptContent = text.trim();
  return readContentJson(decryptContent) ?? { type: typeOfLink(decryptContent), decryptContent };
}

/** Returns the full content, for the types that other clients do not know. */
export function getSubContent(type: MessageType, content: string): string | undefined {
  if (!typesWithSubContent.includes(type)) return undefined;
  return JSON.stringify({ contentType: type, content });
}

/** Returns what every client shows. */
export function getContent(type: MessageType, content: string, contentOverride?: string): string {
  if (contentOverride) return contentOverride;
  const isReadable =
    type === 'template' && (isLightningInvoice(content) || getNostrScheme(content));
  return isReadable ? content : (visibleTexts[type] ?? content);
}

/** Returns the first person, note or the like that a text names. */
export function getNostrScheme(text: string): string | undefined {
  return /(nostr:)?(npub|note|nprofile|nevent|nrelay|naddr)[0-9a-zA-Z]+/.exec(text)?.[0];
}

/** For a message that is sent. */
export function applyDecodedContentToMessage(
  message: MessageDBISAR,
  type: MessageType,
  content: string,
): MessageDBISAR {
  const { decryptContent } = decodeContent(getSubContent(type, content) ?? content);
  return { ...message, type, decryptContent };
}

/** Returns nothing for all other texts, also when they are JSON. */
function readContentJson(text: string): DecodedContent | undefined {
  if (!text.startsWith('{')) return undefined;
  try {
    const { contentType, content, decryptSecret } = JSON.parse(text);
    const type = readMessageType(contentType);
    if (!type || typeof content !== 'string') return undefined;
    const secret = typeof decryptSecret === 'string' ? { decryptSecret } : {};
    return { type, decryptContent: content, ...secret };
  } catch {
    return undefined;
  }
}

import { callContent } from '../../chatcore/chat/calls/CallMessage.ts';
import type { ChatCard } from '../../vl_common/FeatureModules.ts';
import { CustomMessageType, type MessageContents, messageKinds } from './messageKinds.ts';

/**
 * Messages that are more than a text travel as JSON: `{"type": code, "content": fields}`. Whatever a peer sends is read
 * field by field, and the paths on the peer's device are left out.
 */
export type CustomMessage<Type extends CustomMessageType = CustomMessageType> = {
  [One in Type]: { readonly type: One; readonly content: MessageContents[One] };
}[Type];

/** A photo or a film. */
export type MediaMessage = CustomMessage<'7' | '8'>;

/** What somebody has said. */
export type Voice = MessageContents['voice'];

export const unknownMessage: CustomMessage = { type: CustomMessageType.unknown, content: {} };

/** Returns nothing for a kind that others cannot send. */
export function customMessage(
  type: CustomMessageType,
  content: Readonly<Record<string, unknown>>,
): CustomMessage | undefined {
  const { read } = messageKinds[type];
  return read && ({ type, content: read(content) } as CustomMessage);
}

/** Returns a message as it is stored and sent. */
export function metaData<Type extends CustomMessageType>(
  type: Type,
  content: Partial<MessageContents[Type]>,
): string {
  return JSON.stringify(customMessage(type, content));
}

/** Returns a card as it is stored and sent. */
export function templateMetaData({ title, subTitle, icon, link }: ChatCard): string {
  return metaData(CustomMessageType.template, { title, content: subTitle, icon, link });
}

/** Returns a photo as it is stored and sent. */
export function imageSendingMetaData(content: Partial<MessageContents['7']>): string {
  return metaData(CustomMessageType.imageSending, content);
}

/** Returns a film as it is stored and sent. */
export function videoMetaData(content: Partial<MessageContents['8']>): string {
  return metaData(CustomMessageType.video, content);
}

/**
 * Reads a message that is more than a text, and returns nothing for all others. Only a message of this device
 * (`isFromHere`) can name a file in the circle's cache, under its `fileId`: a photo or film that is still to be sent, or a
 * note to oneself. Nor do others say how long a voice is: that shows when it is opened.
 */
export function parseCustomMessage(text: string, isFromHere = false): CustomMessage | undefined {
  const { type, content } = readObject(text) ?? {};
  if (!isKind(type) || !isObject(content)) return undefined;
  return customMessage(type, isFromHere ? content : { ...content, fileId: '', seconds: 0 });
}

/** Reads a call, which is stored in a form of its own. */
export function callMessage(text: string): CustomMessage | undefined {
  const content = callContent.read(text);
  return content && { type: CustomMessageType.call, content };
}

export function readObject(text: string): Record<string, unknown> | undefined {
  if (!text.trimStart().startsWith('{')) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isKind(type: unknown): type is CustomMessageType {
  return typeof type === 'string' && Object.hasOwn(messageKinds, type);
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

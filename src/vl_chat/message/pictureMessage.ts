import type { UICustomMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { PictureSource } from '../../vl_common/files/Pictures.ts';
import type { CustomMessage, MediaMessage } from './customMessage.ts';
import { CustomMessageType } from './messageKinds.ts';

/** What a message says of its photo. */
export type Picture = MediaMessage['content'];

export function pictureIn(
  message: Pick<UICustomMessage, 'type' | 'metadata'> | { readonly type: 'text' | 'system' },
): Picture | undefined {
  if (message.type !== 'custom') return undefined;
  const { type, content } = message.metadata as CustomMessage;
  return type === CustomMessageType.imageSending ? content : undefined;
}

export function sourceOf({ url, fileId, encrypted, encryptedNonce }: Picture): PictureSource {
  return { url, fileId, decryptKey: encrypted, decryptNonce: encryptedNonce };
}

/** Returns a picture's width divided by its height. Nothing when neither the message nor the link to the file has them. */
export function proportionOf({ url, width, height }: Picture): number | undefined {
  const query = URL.canParse(url) ? new URL(url).searchParams : undefined;
  const size = (given: number | undefined, ...names: string[]) =>
    given ?? Number(names.map((name) => query?.get(name)).find(Boolean));
  const proportion = size(width, 'width', 'w') / size(height, 'height', 'h');
  return proportion > 0 && Number.isFinite(proportion) ? proportion : undefined;
}

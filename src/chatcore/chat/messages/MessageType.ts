/** What a message holds. Stored and sent by name. */
export const MessageType = {
  text: 'text',
  image: 'image',
  video: 'video',
  audio: 'audio',
  file: 'file',
  /** A card: an invoice, a link to something on Nostr, or one of the conversation's own. */
  template: 'template',
  /** The link leads to a file that only this chat can read. */
  encryptedImage: 'encryptedImage',
  encryptedVideo: 'encryptedVideo',
  encryptedAudio: 'encryptedAudio',
  encryptedFile: 'encryptedFile',
  /** A notice of the app itself. */
  system: 'system',
  call: 'call',
} as const;
export type MessageType = (typeof MessageType)[keyof typeof MessageType];

/** Returns nothing for other texts. */
export function readMessageType(name: unknown): MessageType | undefined {
  return Object.values(MessageType).find((type) => type === name);
}

export function stringtoMessageType(name: string): MessageType {
  return readMessageType(name) ?? MessageType.text;
}

/** Only this device makes notices and calls. With a received one, its sender could make the app say anything. */
export function typeOfReceived(type: string): string {
  return type === MessageType.system || type === MessageType.call ? MessageType.text : type;
}

/** For a file that was encrypted before its upload. */
export function mimeTypeToTpyeString(mimeType: string): MessageType {
  if (mimeType.startsWith('image/')) return MessageType.encryptedImage;
  if (mimeType.startsWith('audio/')) return MessageType.encryptedAudio;
  if (mimeType.startsWith('video/')) return MessageType.encryptedVideo;
  return MessageType.encryptedFile;
}

import { MessageType } from './MessageType.ts';

const { text, image, audio, video } = MessageType;
const media = [image, audio, video];

const fileNames = [
  { type: image, ending: /\.(jpe?g|png|gif|bmp|svg|webp|heic)$/i },
  { type: audio, ending: /\.(mp3|wav|flac|m4a|aac|ogg)$/i },
  { type: video, ending: /\.(mp4|avi|mov|flv|wmv|mkv|webm)$/i },
];

/**
 * Returns the type of a text that is nothing but a link, as far as the link shows it. Its server is never asked: it would
 * learn who reads the message, and when.
 */
export function typeOfLink(link: string): MessageType {
  if (isImageBase64(link)) return image;
  if (!/^[a-z][a-z0-9+.-]*:\/\/\S+$/i.test(link) || !URL.canParse(link)) return text;
  const { host, pathname, searchParams } = new URL(link);
  if (!host) return text;
  return (
    fileNames.find(({ ending }) => ending.test(pathname))?.type ??
    typeOfMedium(searchParams.get('m')) ??
    (searchParams.has('blurhash') ? image : text)
  );
}

/** A whole picture in a text. */
export function isImageBase64(link: string): boolean {
  if (!/^data:image\/[a-z0-9+.-]+;base64,/i.test(link)) return false;
  return /^[a-z0-9+/]+={0,2}$/i.test(link.slice(link.lastIndexOf(',') + 1));
}

function typeOfMedium(mimeType: string | null): MessageType | undefined {
  return media.find((type) => mimeType?.toLowerCase().startsWith(`${type}/`));
}

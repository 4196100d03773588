const KINDS = [
  { ending: 'jpg', beginning: /^\xff\xd8\xff/ },
  { ending: 'png', beginning: /^\x89PNG/ },
  { ending: 'gif', beginning: /^GIF8/ },
  { ending: 'webp', beginning: /^RIFF.{4}WEBP/s },
  { ending: 'avif', beginning: /^.{4}ftypavi[fs]/s },
  { ending: 'bmp', beginning: /^BM/ },
];

/** Names the file by its content: the sender's name for it could be that of a program. */
export async function nameOfPicture(picture: Blob): Promise<string> {
  const bytes = new Uint8Array(await picture.slice(0, 12).arrayBuffer());
  const start = String.fromCharCode(...bytes);
  const kind = KINDS.find(({ beginning }) => beginning.test(start));
  if (!kind) throw new Error('This is no picture');
  return `photo.${kind.ending}`;
}

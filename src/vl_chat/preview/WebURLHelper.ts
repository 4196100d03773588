import type { CoreNeeds } from '../../chatcore/CoreNeeds.ts';
import type { OpenPicture } from '../../platform/OpenPicture.ts';
import { readBeginning } from '../../platform/readBeginning.ts';
import { NO_PREVIEW, type PreviewData } from '../../vl_chat_ui/models/PreviewData.ts';
import { linkIn } from './linkIn.ts';
import { type PageFacts, readPage } from './readPage.ts';

/** In milliseconds, pictures included. */
const LONGEST = 5000;
const LONGEST_FIRST_ANSWER = 2000;
/** In bytes. */
const LARGEST_PAGE = 500_000;
const LARGEST_PICTURE = 5_000_000;
const MOST_PICTURES = 5;

interface PreviewNeeds extends Pick<CoreNeeds, 'httpFetch'> {
  openPicture: OpenPicture;
  /** Keeps the picture that is shown, so that it is not loaded again. */
  keepPicture(url: string, picture: Blob): Promise<void>;
  signal: AbortSignal;
}

interface FoundPicture {
  url: string;
  file: Blob;
  width: number;
  height: number;
}

export const WebURLHelper = {
  /**
   * Returns what is behind the first link of a text. Most sites let no browser read them: then there is nothing to
   * show. Never fails. `isShare` prefers the title that a page has for such cards.
   */
  async getPreviewData(
    text: string,
    needs: PreviewNeeds,
    { isShare = false } = {},
  ): Promise<PreviewData> {
    const link = linkIn(text);
    if (!link) return NO_PREVIEW;
    const signal = AbortSignal.any([needs.signal, AbortSignal.timeout(LONGEST)]);
    const limited = { ...needs, signal };
    const page = await lookAt(link, limited, isShare).catch(() => undefined);
    if (!page) return { ...NO_PREVIEW, link };
    const { title, description, pictures } = page;
    const picture = await findBiggest(pictures.slice(0, MOST_PICTURES), limited);
    const { url = '', width = 0, height = 0 } = picture ?? {};
    return { description, image: picture ? { height, url, width } : null, link, title };
  },
};

async function lookAt(
  link: string,
  { httpFetch, signal }: PreviewNeeds,
  isShare: boolean,
): Promise<PageFacts | undefined> {
  const soon = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_FIRST_ANSWER)]);
  const { headers, status } = await httpFetch(link, { method: 'HEAD', signal: soon });
  const type = headers.get('content-type') ?? '';
  if (status !== 200) return undefined;
  if (/^image\//i.test(type)) return { title: null, description: null, pictures: [link] };
  if (!/^text\/html(;.*)?$/i.test(type)) return undefined;
  const response = await httpFetch(link, { signal });
  if (response.status !== 200) return undefined;
  const { parts } = await readBeginning(response, LARGEST_PAGE);
  const decoder = new TextDecoder('utf-8', { fatal: true });
  const html = parts.map((part) => decoder.decode(part, { stream: true })).join('');
  return readPage(html, link, isShare);
}

/** Returns the largest picture, or the first of several that are equally large. */
async function findBiggest(
  urls: readonly string[],
  needs: PreviewNeeds,
): Promise<FoundPicture | undefined> {
  let biggest: FoundPicture | undefined;
  for (const url of urls) {
    const picture = await load(url, needs).catch(() => undefined);
    const area = ({ width, height }: FoundPicture) => width * height;
    if (picture && (!biggest || area(picture) > area(biggest))) biggest = picture;
  }
  if (biggest) await needs.keepPicture(biggest.url, biggest.file);
  return biggest;
}

async function load(url: string, needs: PreviewNeeds): Promise<FoundPicture> {
  const { httpFetch, openPicture, signal } = needs;
  const response = await httpFetch(url, { signal });
  const { parts, isWhole } = await readBeginning(response, LARGEST_PICTURE);
  if (!response.ok || !isWhole) throw new Error('The picture is not there, or too large');
  const file = new Blob(parts);
  const address = await openPicture(file);
  try {
    const picture = new Image();
    picture.src = address;
    await picture.decode();
    return { url, file, width: picture.naturalWidth, height: picture.naturalHeight };
  } finally {
    URL.revokeObjectURL(address);
  }
}

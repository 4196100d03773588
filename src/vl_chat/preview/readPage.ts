export interface PageFacts {
  title: string | null;
  description: string | null;
  /** The addresses of pictures that may stand for the page. */
  pictures: string[];
}

/** Returns what a page says about itself, or nothing if it is not written in UTF-8. `link` is its address. */
export function readPage(html: string, link: string, isShare: boolean): PageFacts | undefined {
  // A phone needs a tenth of a second for a long page, and most say everything at its head.
  const [head = ''] = html.split(/<body[\s>]/i, 1);
  const page = parse(head);
  const charset = page.querySelector('meta[charset]')?.getAttribute('charset') ?? 'utf-8';
  if (charset.toLowerCase() !== 'utf-8') return undefined;
  const said = (...keys: string[]) =>
    keys
      .flatMap((key) => [`meta[property="${key}"]`, `meta[name="${key}"]`])
      .map((selector) => attributes(page, selector, 'content')[0])
      .find(Boolean) ?? null;
  const named = attributes(page, '[property="og:image"], [property="twitter:image"]', 'content');
  const pictures = named.length ? named : attributes(parse(html), 'img', 'src');
  return {
    title: isShare
      ? said('og:title', 'twitter:title', 'og:site_name')
      : page.querySelector('title')?.textContent.trim() || null,
    description: said('og:description', 'description', 'twitter:description'),
    pictures: pictures.flatMap((picture) => addressOf(picture, link)),
  };
}

/** Loads nothing and runs nothing. */
function parse(html: string): Document {
  return new DOMParser().parseFromString(html, 'text/html');
}

function attributes(page: Document, selector: string, name: string): string[] {
  return [...page.querySelectorAll(selector)].map(
    (element) => element.getAttribute(name)?.trim() ?? '',
  );
}

/** Returns a picture's whole address, or none for drawings and moving pictures, which don't stand for a page. */
function addressOf(picture: string, link: string): string[] {
  if (!picture || /\.(svg|gif)/i.test(picture) || !URL.canParse(picture, link)) return [];
  const { href, protocol } = new URL(picture, link);
  return /^https?:$/.test(protocol) ? [href] : [];
}

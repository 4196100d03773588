/** A preview of the page behind a link, as it is stored. What the page does not say is null. */
export interface PreviewData {
  readonly description: string | null;
  readonly image: PreviewDataImage | null;
  readonly link: string | null;
  readonly title: string | null;
}

interface PreviewDataImage {
  readonly height: number;
  readonly url: string;
  readonly width: number;
}

export const NO_PREVIEW: PreviewData = { description: null, image: null, link: null, title: null };

/** Reads a stored preview. Returns nothing if it is none, or has nothing to show. */
export function readPreviewData(stored = ''): PreviewData | undefined {
  if (!stored) return undefined;
  const preview: PreviewData = { ...NO_PREVIEW, ...JSON.parse(stored) };
  return preview.title || preview.description || preview.image ? preview : undefined;
}

/** A look at the page behind a link. Whatever the page does not say is null: it is stored like this. */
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

/** Nothing for what is no preview, and for one that has nothing to show. */
export function readPreviewData(stored = ''): PreviewData | undefined {
  if (!stored) return undefined;
  const preview: PreviewData = { ...NO_PREVIEW, ...JSON.parse(stored) };
  return preview.title || preview.description || preview.image ? preview : undefined;
}

/** Adds the size of a picture to its link, so that its place is kept free until it is there. */
export function generateUrlWithInfo(
  link: string,
  { width, height }: { width?: number; height?: number },
): string {
  if (!URL.canParse(link)) return link;
  const url = new URL(link);
  const isSigned = [...url.searchParams.keys()].some((name) => /^x-amz-signature$/i.test(name));
  if (isSigned) return link;
  for (const [name, size] of Object.entries({ width, height }))
    if (size && !url.searchParams.has(name)) url.searchParams.append(name, String(size));
  return url.href;
}

/** The styles, with the marks that people type around their words. For a part that fits to several, the first counts. */
const patternStyles = {
  bold: /\*[^*]+\*/,
  italic: /_[^_]+_/,
  strike: /~[^~]+~/,
  /** The same rule as in messages. */
  code: /(?<!\S)```[\s\S]+?```(?!\S)/,
};

interface StyledPart {
  readonly text: string;
  readonly style?: keyof typeof patternStyles;
}

const names = Object.keys(patternStyles) as (keyof typeof patternStyles)[];
const any = new RegExp(names.map((name) => patternStyles[name].source).join('|'), 'g');

/** Cuts a text into plain and styled parts, which keep their marks. */
export function styledParts(text: string): StyledPart[] {
  const parts: StyledPart[] = [];
  let end = 0;
  for (const { 0: piece, index } of text.matchAll(any)) {
    if (index > end) parts.push({ text: text.slice(end, index) });
    parts.push({ text: piece, style: names.find((name) => patternStyles[name].test(piece)) });
    end = index + piece.length;
  }
  if (end < text.length) parts.push({ text: text.slice(end) });
  return parts;
}

export interface KnHighlightRule {
  pattern: string | RegExp;
  /** Gets the words that were tapped. */
  onTap: (words: string) => void;
}

export interface TextPart {
  text: string;
  start: number;
  onTap?: KnHighlightRule['onTap'];
}

/**
 * Cuts the text into plain parts and parts that can be tapped. Where two of these overlap, the earlier one counts, then
 * the longer one.
 */
export function splitAtHighlights(text: string, rules: KnHighlightRule[]): TextPart[] {
  const hits = rules
    .flatMap((rule) => hitsOf(rule, text))
    .sort((a, b) => a.start - b.start || b.text.length - a.text.length);
  const parts: TextPart[] = [];
  let end = 0;
  for (const hit of hits) {
    if (hit.start < end) continue;
    if (hit.start > end) parts.push({ text: text.slice(end, hit.start), start: end });
    parts.push(hit);
    end = hit.start + hit.text.length;
  }
  if (end < text.length) parts.push({ text: text.slice(end), start: end });
  return parts;
}

function hitsOf({ pattern, onTap }: KnHighlightRule, text: string): TextPart[] {
  const hits: TextPart[] = [];
  if (pattern instanceof RegExp) {
    const all = new RegExp(
      pattern,
      pattern.flags.includes('g') ? pattern.flags : `${pattern.flags}g`,
    );
    for (const match of text.matchAll(all)) {
      if (match[0]) hits.push({ text: match[0], start: match.index, onTap });
    }
  } else if (pattern) {
    let start = text.indexOf(pattern);
    while (start >= 0) {
      hits.push({ text: pattern, start, onTap });
      start = text.indexOf(pattern, start + pattern.length);
    }
  }
  return hits;
}

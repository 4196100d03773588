const NOT_IN_NAMES = /[^\p{L}\p{M}\p{N}\s]/gu;
const characters = new Intl.Segmenter();

/** Returns one or two characters, as people see them, or an empty text if the name has only emoji and signs. */
export function avatarInitials(name: string): string {
  const words = name.replace(NOT_IN_NAMES, '').trim().split(/\s+/);
  const ends = words.length > 1 ? [words[0], words.at(-1)] : words;
  return ends.map((word) => firstCharacter(word ?? '').toUpperCase()).join('');
}

function firstCharacter(word: string): string {
  // The segmenter takes longer than all the rest of a row, and Latin letters seldom need it.
  if (/^\w(\w|$)/.test(word)) return word.charAt(0);
  const [first] = characters.segment(word);
  return first?.segment ?? '';
}

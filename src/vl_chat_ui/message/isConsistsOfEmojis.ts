const PICTURE = String.raw`(?![\p{RI}\d#*])(?:\p{EBase}\p{EMod}|\p{EPres}|\p{Emoji}\ufe0f)`;
const TAGS = String.raw`[\u{e0020}-\u{e007f}]*`;

/** Not `\p{RGI_Emoji}`: with its thousands of sequences a phone needs half a second to prepare it. */
const EMOJI = String.raw`\p{RI}{2}|[\d#*]\ufe0f\u20e3|${PICTURE}${TAGS}(?:\u200d${PICTURE})*`;

/** Returns whether a text has only emoji. One expression for all of it would try every way to split the text. */
export function isConsistsOfEmojis(text: string): boolean {
  const emoji = new RegExp(EMOJI, 'uy');
  while (emoji.test(text)) if (emoji.lastIndex === text.length) return true;
  return false;
}

/** Walks the text once: an expression for all of it would try every way to split its emoji. */
export function isConsistsOfEmojis(text: string): boolean {
  const emoji = /\p{RGI_Emoji}/vy;
  while (emoji.test(text)) if (emoji.lastIndex === text.length) return true;
  return false;
}

/** Lengths that grow with the screen, as CSS. The design is 412 wide and 917 high. */
export const Adapt = {
  px: (length: number) => `calc(${length} * var(--u))`,
  /** Grows with the chosen text size too: for text, and for what must hold it. */
  sp: (length: number) => `calc(${length} * var(--u) * var(--text-scale))`,
  /** By the screen's height. */
  py: (length: number) => `calc(${length} / 917 * 100lvh)`,
};

/** How large ordinary text is at this scale, as the settings show it. */
export function getFormattedTextSize(scale: number): string {
  return String(Math.round(14 * scale));
}

/**
 * `<KnTextField ref={focusOnOpening} …>`: people can type at once. The page may still be on its way in, and must not be
 * scrolled to where the field is.
 */
export function focusOnOpening(field: HTMLElement | null): void {
  field?.focus({ preventScroll: true });
}

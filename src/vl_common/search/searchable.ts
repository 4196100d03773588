const ACCENTS = /[\u0300-\u036f]/g;

/** Returns a name, or what people type to find it, in the form in which both are compared: "Zoë" and "zoe" are the same. */
export function searchable(text: string): string {
  return text.normalize('NFD').replace(ACCENTS, '').toLowerCase();
}

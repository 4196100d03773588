/** Reads what others have written: answers with the value, or fails when it is of another type. */
export function asText(value: unknown): string {
  if (typeof value !== 'string') throw new TypeError('This is no text');
  return value;
}

export function asInteger(value: unknown): number {
  if (!Number.isSafeInteger(value)) throw new TypeError('This is no whole number');
  return value as number;
}

export function asList(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new TypeError('This is no list');
  return value;
}

export function asObject(value: unknown): Record<string, unknown> {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new TypeError('This is no object');
  }
  return value as Record<string, unknown>;
}

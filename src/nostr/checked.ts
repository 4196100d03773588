/** Reads what others have written. Each function returns the value, or throws `Unreadable` if it has another type. */
import { Unreadable } from './Unreadable.ts';

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Unreadable('This is no JSON');
  }
}

export function asText(value: unknown): string {
  if (typeof value !== 'string') throw new Unreadable('This is no text');
  return value;
}

export function asInteger(value: unknown): number {
  if (!Number.isSafeInteger(value)) throw new Unreadable('This is no whole number');
  return value as number;
}

export function asList(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new Unreadable('This is no list');
  return value;
}

export function asObject(value: unknown): Record<string, unknown> {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Unreadable('This is no object');
  }
  return value as Record<string, unknown>;
}

/** How all codecs read an event. Tags go by their first entry; the second one is the value. */
import type { Event } from '../Event.ts';
import { Unreadable } from '../Unreadable.ts';

export function expectKind(event: Event, standard: string, ...kinds: number[]): void {
  if (!kinds.includes(event.kind)) {
    throw new Unreadable(`${event.kind} is not ${standard} compatible`);
  }
}

export function tagsNamed(tags: string[][], name: string): string[][] {
  return tags.filter((tag) => tag[0] === name);
}

export function tagValue(tag: string[]): string {
  const [name, value] = tag;
  if (value === undefined) throw new Unreadable(`The tag "${name}" has no value`);
  return value;
}

export function allValues(tags: string[][], name: string): string[] {
  return tagsNamed(tags, name).map(tagValue);
}

export function firstValue(tags: string[][], name: string): string | undefined {
  const tag = tags.find((tag) => tag[0] === name);
  return tag && tagValue(tag);
}

/** When a name repeats, the last one counts. */
export function lastValue(tags: string[][], name: string): string | undefined {
  return allValues(tags, name).at(-1);
}

export function lastText(tags: string[][], name: string): string {
  return lastValue(tags, name) ?? '';
}

export function hasTag(tags: string[][], name: string): boolean {
  return tags.some((tag) => tag[0] === name);
}

/** The last one that has as many entries. */
export function lastTag(tags: string[][], name: string, entries: number): string[] {
  return tagsNamed(tags, name).findLast((tag) => tag.length >= entries) ?? [];
}

/** Everything after the name, for tags that hold a list. */
export function lastList(tags: string[][], name: string): string[] | undefined {
  return tagsNamed(tags, name).at(-1)?.slice(1);
}

/** A value in JSON that should be a text. Some clients write numbers, or null for nothing. */
export function textOf(value: unknown): string | undefined {
  if (value === undefined) return undefined;
  return typeof value === 'object' ? '' : String(value);
}

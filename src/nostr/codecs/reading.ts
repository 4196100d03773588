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

/** Everything after the name, for tags that hold a list. */
export function lastList(tags: string[][], name: string): string[] | undefined {
  return tagsNamed(tags, name).at(-1)?.slice(1);
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Unreadable('The content is not JSON');
  }
}

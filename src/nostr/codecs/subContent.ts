/** A message may carry a fuller form of itself. Clients that don't know it show the plain content. */
import type { Event } from '../Event.ts';
import { lastValue } from './reading.ts';

export function subContentTags(subContent?: string): string[][] {
  return subContent ? [['subContent', subContent]] : [];
}

export function fullContent({ tags, content }: Pick<Event, 'tags' | 'content'>): string {
  return lastValue(tags, 'subContent') ?? content;
}

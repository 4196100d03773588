import type { Event } from './Event.ts';

/**
 * Writes to the console what becomes of an event, and why, if the page's address has `?trace`, or if tests run in Node
 * with `TRACE=1`. `event` may also be the frame that brings it. The built app has none of this: the annotation lets the
 * bundler leave out every call.
 *
 * @__NO_SIDE_EFFECTS__
 */
export function trace(
  fate: 'sent' | 'received' | 'kept' | 'dropped',
  event: Pick<Event, 'kind' | 'id'> | string,
  reason: string,
): void {
  if (!import.meta.env.DEV || !isWanted()) return;
  const { kind, id } = typeof event === 'string' ? headOf(event) : event;
  // What the browser says about broken JSON quotes it.
  const shown = reason.includes('JSON') ? 'This is no JSON' : reason;
  console.info(`${fate} ${kind} ${id.slice(0, 8)}: ${shown}`);
}

function isWanted(): boolean {
  if (import.meta.env.TRACE) return true; // in Node, Vitest shows the process's variables here
  const { self } = globalThis; // Node has none
  // A worker's name is the page's address, which it can't see otherwise.
  return self !== undefined && `${self.location.search} ${self.name}`.includes('trace');
}

function headOf(frame: string): { kind: string; id: string } {
  const [, kind = '?'] = /"kind"\s*:\s*(\d+)/.exec(frame) ?? [];
  const [, id = '?'] = /"id"\s*:\s*"(\w+)"/.exec(frame) ?? [];
  return { kind, id };
}

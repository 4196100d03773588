import type { Event } from './Event.ts';

/** Workers do not know the page's address: they get it as their name. */
const WORD = 'trace';

/**
 * Says in the console what becomes of an event, and why: while the app is developed, and when the page's address has the
 * word. `event` may also be the frame that brings it. The annotation lets the bundler leave out every call.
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
  const { self } = globalThis; // Node has none
  return self !== undefined && `${self.location.search} ${self.name}`.includes(WORD);
}

function headOf(frame: string): { kind: string; id: string } {
  const [, kind = '?'] = /"kind"\s*:\s*(\d+)/.exec(frame) ?? [];
  const [, id = '?'] = /"id"\s*:\s*"(\w+)"/.exec(frame) ?? [];
  return { kind, id };
}

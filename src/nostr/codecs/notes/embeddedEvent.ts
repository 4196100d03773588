import { parseJson } from '../../checked.ts';
import { Event } from '../../Event.ts';
import type { NostrTasks } from '../../NostrTasks.ts';

/** The event that a text holds, if its author has signed it. */
export async function embeddedEvent(
  text: string,
  tasks: Pick<NostrTasks, 'isValid'>,
): Promise<Event | undefined> {
  let event: Event;
  try {
    event = Event.fromJson(parseJson(text));
  } catch {
    return undefined;
  }
  return (await tasks.isValid(event)) ? event : undefined;
}

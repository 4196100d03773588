import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import { trace } from '../../../nostr/trace.ts';
import { isUnreadable } from '../../../nostr/Unreadable.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import type { DBISAR } from '../database/DBISAR.ts';
import { remove } from '../database/recordType.ts';
import { EventDBISAR, type EventStatusISAR } from './EventDBISAR.ts';

const SEVEN_DAYS = 7 * 86_400;
/**
 * How many events are known from earlier starts. Anybody can send some to the user, and a million in a week would fill a
 * phone's memory whenever the app starts.
 */
const MOST_KNOWN = 50_000;

/** The kinds of messages and of what belongs to them. Other events may be handled twice without harm. */
const cachedKinds = [4, 1059, 42, 1, 6, 7, 9, 10, 11, 12, 9735, 445];

/** Knows which events have been handled, so that copies from other relays or on other days are ignored. */
export class EventCache {
  /** An event whose id is removed from here is handled once more. */
  readonly seenEventIds = new Set<string>();

  /** Without a database, nothing is known from earlier starts. */
  constructor(private readonly database?: DBISAR) {}

  async loadAllEventsFromDB(): Promise<void> {
    const isOver = 'WHERE expiration > 0 AND expiration < ?';
    const isTooMany = `WHERE id <= (SELECT max(id) FROM EventDBISAR) - ${MOST_KNOWN}`;
    await this.database?.write(
      remove(EventDBISAR, isOver, [currentUnixTimestampSeconds()]),
      remove(EventDBISAR, isTooMany),
    );
    const events = (await this.database?.find(EventDBISAR)) ?? [];
    for (const { eventId } of events) this.seenEventIds.add(eventId);
  }

  /** Notes an event that this device sends, with an empty `relay`: relays send it back, and it is not new. */
  receiveEvent(event: Event, relay = ''): void {
    if (this.seenEventIds.has(event.id) || !cachedKinds.includes(event.kind)) return;
    this.seenEventIds.add(event.id);
    this.save(event, relay);
  }

  /** Lets these events be handled again, after all that came from them was deleted. */
  async forget(eventIds: readonly string[]): Promise<void> {
    for (const eventId of eventIds) this.seenEventIds.delete(eventId);
    const isOneOf = 'WHERE eventId IN (SELECT value FROM json_each(?))';
    await this.database?.write(remove(EventDBISAR, isOneOf, [JSON.stringify(eventIds)]));
  }

  /**
   * Calls `handle` unless the event has been handled before. It counts as handled once that succeeds, or if the event
   * can never be read: after other failures, or a crash, it may come again. For an event that was inside another one,
   * call this while the outer one is being handled, so that both may come again.
   */
  async handleOnce(event: Event, relay: string, handle: () => void | Promise<void>): Promise<void> {
    if (!cachedKinds.includes(event.kind)) return handle();
    if (this.seenEventIds.has(event.id)) return trace('dropped', event, 'it has come before');
    this.seenEventIds.add(event.id);
    try {
      await handle();
    } catch (error) {
      if (!isUnreadable(error)) {
        this.seenEventIds.delete(event.id);
        throw error;
      }
      trace('dropped', event, messageOf(error));
    }
    if (this.seenEventIds.has(event.id)) this.save(event, relay);
  }

  private save({ id: eventId }: Event, relay: string): void {
    const status: EventStatusISAR = { relay, status: true, message: '' };
    this.database?.noteInDB(EventDBISAR, {
      eventId,
      expiration: currentUnixTimestampSeconds() + SEVEN_DAYS,
      eventReceiveStatusJson: JSON.stringify([status]),
    });
  }
}

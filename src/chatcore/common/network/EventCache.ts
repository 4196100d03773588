import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import { trace } from '../../../nostr/trace.ts';
import { isUnreadable } from '../../../nostr/Unreadable.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import type { DBISAR } from '../database/DBISAR.ts';
import { remove } from '../database/recordType.ts';
import { EventDBISAR, type EventStatusISAR } from './EventDBISAR.ts';

const SEVEN_DAYS = 7 * 86_400;

/** Messages and what belongs to them. Others do no harm when they are handled again. */
const cachedKinds = [4, 1059, 42, 1, 6, 7, 9, 10, 11, 12, 9735, 445];

/** Which events have been handled, so that their copies from other relays and on other days are not. */
export class EventCache {
  /** Whoever takes an id out gets the event once more. */
  readonly seenEventIds = new Set<string>();

  /** Without a database it knows only what came since it was made. */
  constructor(private readonly database?: DBISAR) {}

  async loadAllEventsFromDB(): Promise<void> {
    const isOver = 'WHERE expiration > 0 AND expiration < ?';
    await this.database?.write(remove(EventDBISAR, isOver, [currentUnixTimestampSeconds()]));
    const events = (await this.database?.find(EventDBISAR)) ?? [];
    for (const { eventId } of events) this.seenEventIds.add(eventId);
  }

  /** For an event that is sent: what comes back is nothing new. The relay is empty then. */
  receiveEvent(event: Event, relay = ''): void {
    if (this.seenEventIds.has(event.id) || !cachedKinds.includes(event.kind)) return;
    this.seenEventIds.add(event.id);
    this.save(event, relay);
  }

  /** For events of which nothing is left here: they may come again. */
  async forget(eventIds: readonly string[]): Promise<void> {
    for (const eventId of eventIds) this.seenEventIds.delete(eventId);
    const isOneOf = 'WHERE eventId IN (SELECT value FROM json_each(?))';
    await this.database?.write(remove(EventDBISAR, isOneOf, [JSON.stringify(eventIds)]));
  }

  /**
   * Gives the event to `handle` unless that has been done. Only what has been handled is stored: after a failure, or
   * a crash, the event may come again, unless it can never be read. For an event that was inside another one, call
   * this while the outer one is being handled: then both may come again.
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

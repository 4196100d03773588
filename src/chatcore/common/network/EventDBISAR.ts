import { type RecordWith, recordType } from '../database/recordType.ts';

/** An event that has been handled, or sent. */
export const EventDBISAR = recordType('EventDBISAR', 'eventId', {
  eventId: 'text',
  /** In seconds: from then on the record is not needed. */
  expiration: 'integer?',
  eventReceiveStatusJson: 'text?',
});
export type EventDBISAR = RecordWith<typeof EventDBISAR.fields>;

/** What one relay had to do with an event. */
export interface EventStatusISAR {
  /** Empty for an event that was sent from here. */
  relay: string;
  status: boolean;
  message: string;
}

export function eventReceiveStatus({ eventReceiveStatusJson }: EventDBISAR): EventStatusISAR[] {
  try {
    const list: unknown = JSON.parse(eventReceiveStatusJson ?? '');
    return Array.isArray(list) && list.every(isEventStatus) ? list : [];
  } catch {
    return [];
  }
}

function isEventStatus(value: unknown): value is EventStatusISAR {
  const { relay, status, message } = Object(value);
  return typeof relay === 'string' && typeof status === 'boolean' && typeof message === 'string';
}

import { asList, asText } from '../checked.ts';
import { Event } from '../Event.ts';
import type { Message } from '../Message.ts';
import type { OKEvent } from '../OKEvent.ts';
import { isValid } from './isValid.ts';

/** One message for each text, in the same order. */
export function readFrames(texts: string[]): Message[] {
  return texts.map((text) => {
    try {
      return readFrame(text);
    } catch (error) {
      return { type: 'refused', message: String(error) };
    }
  });
}

function readFrame(text: string): Message {
  const [type, ...parts] = asList(JSON.parse(text));
  switch (type) {
    case 'EVENT':
      return { type, message: readEvent(parts) };
    case 'OK':
      return { type, message: readOk(parts) };
    case 'CLOSED':
      return {
        type,
        message: { subscriptionId: asText(parts[0]), message: asText(parts[1]) },
      };
    case 'EOSE':
    case 'AUTH':
      return { type, message: asText(parts[0]) };
    case 'NOTICE':
    case 'NOTIFY':
      return { type: 'NOTICE', message: asText(parts[0]) };
    default:
      throw new Error('The type of the frame is unknown');
  }
}

function readEvent(parts: unknown[]): Event {
  if (parts.length < 1 || parts.length > 2) throw new Error('invalid input');
  const event = Event.fromJson(parts.at(-1));
  if (!isValid(event)) throw new Error('The event is not genuine');
  return parts.length === 2 ? { ...event, subscriptionId: asText(parts[0]) } : event;
}

function readOk([eventId, status, message]: unknown[]): OKEvent {
  if (typeof status !== 'boolean') throw new TypeError('Neither accepted nor refused');
  const answer = { eventId: asText(eventId), status, message: asText(message) };
  return status ? answer : { ...answer, isRefusal: true };
}

import { asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { Nip100, type Signaling } from '../../../nostr/codecs/chats/Nip100.ts';
import type { Event } from '../../../nostr/Event.ts';
import { Unreadable } from '../../../nostr/Unreadable.ts';
import type { CallMedia } from '../../../platform/CallLine.ts';

/** In letters. A device needs some thousands. */
const LONGEST_DESCRIPTION = 100_000;

/** What one of the two says about a call. */
export interface CallSignal extends Omit<Signaling, 'content'> {
  readonly privateGroupId: string;
  readonly body: Record<string, unknown>;
  /** In seconds, by the sender's clock. */
  readonly time: number;
  /** The signal has come at once, and not after the user was away. */
  readonly isLive: boolean;
}

/** Fails for good when it is no signal to `receiver`. */
export function readSignal(
  event: Event,
  receiver: string,
  place: Pick<CallSignal, 'privateGroupId' | 'isLive'>,
): CallSignal {
  const { content, ...signaling } = Nip100.decode(event, receiver);
  const signal = { ...signaling, ...place, time: event.createdAt };
  // The call is over, even if the reason cannot be read.
  if (signaling.state === 'disconnect') return { ...signal, body: readReason(content) };
  const body = asObject(parseJson(content));
  if (signaling.state !== 'candidate' && asText(body.sdp).length > LONGEST_DESCRIPTION)
    throw new Unreadable('Nobody describes a device at such length');
  return { ...signal, body };
}

export function mediaOf({ media }: Record<string, unknown>): CallMedia {
  return media === 'video' ? 'video' : 'audio';
}

function readReason(content: string): Record<string, unknown> {
  try {
    return asObject(parseJson(content));
  } catch {
    return {};
  }
}

import { type CallMessage, CallMessageState } from './CallMessage.ts';
import { type CallSignal, mediaOf } from './CallSignal.ts';

const { answer, cancel, disconnect, inCalling, offer, reject, timeout } = CallMessageState;

/** In seconds. Somebody who comes back within this time still hears the phone ring. */
const LONGEST_RING = 30;

/** Why a call has ended, in words that other apps write, too. */
const reasons = new Map<unknown, CallMessageState>([
  ['hangUp', cancel],
  ['inCalling', inCalling],
  ['reject', reject],
  ['timeout', timeout],
]);

export interface KnownCall {
  readonly call: CallMessage;
  readonly isOver: boolean;
  /** The person who was called has missed it. */
  readonly isMissed: boolean;
}

/** Returns the call as it is after the signal. It is the same object when the signal changes nothing. */
export function followSignal(
  known: KnownCall | undefined,
  signal: CallSignal,
  now: number,
): KnownCall | undefined {
  const { body, isLive, offerId, privateGroupId, sender, time } = signal;
  const begin = (state: CallMessageState, isOver: boolean): KnownCall => {
    const media = mediaOf(body);
    const call = { offerId, privateGroupId, sender, startTime: time, state, media };
    return { call, isOver, isMissed: isOver };
  };
  if (signal.state === 'offer') {
    const isNow = isLive || Math.abs(now - time) < LONGEST_RING;
    return known ?? (isNow ? begin(offer, false) : begin(timeout, true));
  }
  const reason = reasons.get(body.reason) ?? disconnect;
  const isEnd = signal.state === 'disconnect';
  if (!known) {
    // After some time away, the end may be the only signal that is left of a call.
    const hasRung = isEnd && (reason === cancel || reason === timeout);
    return hasRung ? begin(reason, true) : undefined;
  }
  const { call } = known;
  // The caller's device chooses the id, so it may be that of a call in another chat.
  if (call.privateGroupId !== privateGroupId) return known;
  const isCaller = call.sender === sender;
  if (signal.state === 'answer' && !known.isOver && !isCaller)
    return { ...known, call: { ...call, state: answer } };
  // The first end counts, unless it is a timeout: that may be only a guess.
  if (!isEnd || (known.isOver && call.state !== timeout)) return known;
  // A caller cannot decline their own call: then they have given up.
  const state = isCaller && (reason === reject || reason === inCalling) ? cancel : reason;
  // If the call was declined or could not begin, the person who was called was there.
  const isUnanswered = call.state === offer || known.isMissed;
  const isMissed = isUnanswered && state !== reject && state !== disconnect;
  return { call: { ...call, state }, isOver: true, isMissed };
}

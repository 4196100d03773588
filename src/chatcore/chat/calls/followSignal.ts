import { type CallMessage, CallMessageState } from './CallMessage.ts';
import { type CallSignal, mediaOf } from './CallSignal.ts';

const { answer, cancel, disconnect, inCalling, offer, reject, timeout } = CallMessageState;

/** In seconds. Whoever comes back sooner still hears it ring. */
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
  /** By whoever was called. */
  readonly isMissed: boolean;
}

/** What a signal makes of a call. The same object when it changes nothing. */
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
    // Whoever was away may learn from the end alone that somebody has called.
    const hasRung = isEnd && (reason === cancel || reason === timeout);
    return hasRung ? begin(reason, true) : undefined;
  }
  const { call } = known;
  // The other one chooses the id, which may be that of anything.
  if (call.privateGroupId !== privateGroupId) return known;
  const isCaller = call.sender === sender;
  if (signal.state === 'answer' && !known.isOver && !isCaller)
    return { ...known, call: { ...call, state: answer } };
  // The first end counts. That nobody has answered may be only a guess.
  if (!isEnd || (known.isOver && call.state !== timeout)) return known;
  // Nobody says for the other one that they have declined.
  const state = isCaller && (reason === reject || reason === inCalling) ? cancel : reason;
  // Whoever could not begin it was there all the same.
  const isMissed = call.state === offer && state !== reject && state !== disconnect;
  return { call: { ...call, state }, isOver: true, isMissed };
}

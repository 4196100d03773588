export type CallState =
  // who calls: camera and microphone open, the offer is on its way to the relay, it rings over there
  | 'initiating'
  | 'offering'
  | 'calling'
  // who is called
  | 'ringing'
  // both
  | 'connecting'
  | 'connected'
  | 'reconnecting'
  | 'ended';

export type CallEvent =
  // the user
  | 'accept'
  | 'hangUp'
  // the other one
  | 'answer'
  | 'disconnect'
  // the user's offer goes out, and the relay has it; or both have called at once, and the other one's call counts
  | 'offer'
  | 'offered'
  | 'outranked'
  // the line
  | 'connected'
  | 'interrupted'
  | 'lost'
  // something else: there is no camera, the relay is silent, or the other one begins anew
  | 'failed'
  // none of these, for too long
  | 'timeout';

/** What the other one is told at the end. Other apps read these words. */
type EndReason = 'hangUp' | 'reject' | 'timeout' | 'error';
type Next = CallState | { tell?: EndReason };

const end = (tell?: EndReason): Next => ({ tell });
const always = {
  hangUp: end('hangUp'),
  disconnect: end(),
  lost: end('error'),
  failed: end('error'),
};
const calling = { ...always, answer: 'connecting', outranked: end() } as const;

/** What may happen in each state, and where it leads. Everything else changes nothing. */
export const callRules: Record<CallState, Partial<Record<CallEvent, Next>>> = {
  initiating: { offer: 'offering', hangUp: end(), failed: end(), outranked: end() },
  offering: { ...calling, offered: 'calling' },
  calling: { ...calling, timeout: end('timeout') },
  ringing: { ...always, accept: 'connecting', timeout: end('timeout'), hangUp: end('reject') },
  connecting: { ...always, connected: 'connected', timeout: end('error') },
  connected: { ...always, interrupted: 'reconnecting' },
  reconnecting: { ...always, connected: 'connected', timeout: end('error') },
  ended: {},
};

import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import type { Call } from './Call.ts';
import type { CallState } from './callRules.ts';

const texts: Record<CallState, string | undefined> = {
  initiating: 'vl_chat.call_connecting',
  offering: 'vl_chat.call_connecting',
  calling: 'vl_chat.call_awaiting_response',
  ringing: 'vl_chat.call_invites_you_to_voice_call',
  connecting: 'vl_chat.call_connecting',
  connected: undefined,
  reconnecting: 'vl_chat.call_reconnecting',
  ended: 'vl_chat.call_ended',
};

/** How a call stands, in words. Nothing while the two talk, or where a dialog says why the call has ended. */
export function useCallStatus(call: Call): string | undefined {
  const text = useText();
  const state = useNotifier(call.state);
  const isInterrupted = useIsInterrupted(call);
  const isVideo = call.needs.media === 'video';
  if (isVideo && state === 'ringing') return text('vl_chat.call_invites_you_to_video_call');
  if (call.obstacle) return undefined;
  const key = texts[isInterrupted ? 'reconnecting' : state];
  return key && text(key);
}

/** Returns whether the two have heard each other, and don't at this moment. */
export function useIsInterrupted(call: Call): boolean {
  const state = useNotifier(call.state);
  const isFlowing = useNotifier(call.isFlowing);
  return state === 'reconnecting' || (state === 'connected' && !isFlowing);
}

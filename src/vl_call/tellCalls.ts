import { oneAfterTheOther } from '../platform/threads/oneAfterTheOther.ts';
import { whenHidden } from '../platform/whenHidden.ts';
import { CALL_THREAD, type KnPushIntegration } from '../vl_common/push/KnPushIntegration.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import type { Call } from './Call.ts';
import type { CallManager } from './CallManager.ts';

const texts = {
  audio: 'vl_chat.call_invites_you_to_voice_call',
  video: 'vl_chat.call_invites_you_to_video_call',
};

/** Shows who calls, as long as it rings, to people who look at something else. */
export function tellCalls(
  { current }: CallManager,
  notices: Pick<KnPushIntegration, 'showNow' | 'cancel'>,
  { client, localized }: Pick<VLApp, 'client' | 'localized'>,
): void {
  const inTurn = oneAfterTheOther();

  const follow = async (call: Call) => {
    if (call.state.value !== 'ringing') return notices.cancel(CALL_THREAD);
    const { media, peer } = call.needs;
    const user = client.login.state.value.core?.account.getUserNotifier(peer).value;
    const title = user ? getUserShowName(user) : '';
    return notices.showNow({ thread: CALL_THREAD, title, body: localized.text(texts[media]) });
  };
  /** One after the other, or a notice could come after its call has ended. */
  const followSoon = () => {
    const { value: call } = current;
    if (call) inTurn(() => follow(call)).catch(console.error);
  };
  current.subscribe(() => {
    current.value?.state.subscribe(followSoon);
    followSoon();
  });
  whenHidden(followSoon);
}

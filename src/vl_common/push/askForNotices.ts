import { MessageStatus } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { LocalPushKit } from '../../platform/LocalPushKit.ts';
import type { VLApp } from '../VLApp.ts';

const IS_ASKED = 'notices_are_asked_for';

/**
 * Whoever has written to somebody waits for an answer: with the tap that leads back from there they are asked, once,
 * whether the device may tell them of it. `decided` is called when they have said something.
 */
export function askForNotices(
  { client, navigator }: Pick<VLApp, 'client' | 'navigator'>,
  kit: LocalPushKit,
  decided: () => void,
): void {
  const { cache, hub } = client;
  if (kit.permission !== 'default' || cache.getForeverData(IS_ASKED)) return;
  let hasWritten = false;
  const askOnceBack = () => {
    const isBack = !navigator.stack.canPop;
    // A page may also close by itself, and browsers want a tap.
    if (!hasWritten || !isBack || !window.navigator.userActivation.isActive) return;
    stopObserving();
    stopFollowing();
    void cache.saveForeverData(IS_ASKED, true);
    kit.requestPermission().then(decided).catch(console.error);
  };
  const stopObserving = hub.addObserver({
    didReceiveMessageCallback({ status, type }) {
      // What others have sent has another status, and so has what the user has written elsewhere.
      if (status !== MessageStatus.sending || type === MessageType.system) return;
      hasWritten = true;
      askOnceBack(); // a slow phone stores the text only now
    },
  });
  const stopFollowing = navigator.stack.entries.subscribe(askOnceBack);
}

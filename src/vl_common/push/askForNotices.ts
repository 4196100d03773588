import { MessageStatus } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { LocalPushKit } from '../../platform/LocalPushKit.ts';
import type { VLApp } from '../VLApp.ts';

const IS_ASKED = 'notices_are_asked_for';

/**
 * Asks people once whether the device may show notices: when they go back to the list after their first message, since
 * they wait for an answer then. `decided` is called when they have chosen.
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
    // Browsers ask only after a tap, and a page may also close without one.
    if (!hasWritten || !isBack || !window.navigator.userActivation.isActive) return;
    stopObserving();
    stopFollowing();
    void cache.saveForeverData(IS_ASKED, true);
    kit.requestPermission().then(decided).catch(console.error);
  };
  const stopObserving = hub.addObserver({
    didReceiveMessageCallback({ status, type }) {
      // Messages from others have another status, and so have the user's own from another device.
      if (status !== MessageStatus.sending || type === MessageType.system) return;
      hasWritten = true;
      askOnceBack(); // a slow phone stores the text only now
    },
  });
  const stopFollowing = navigator.stack.entries.subscribe(askOnceBack);
}

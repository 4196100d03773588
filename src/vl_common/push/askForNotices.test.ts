import { expect, onTestFinished, test, vi } from 'vitest';
import { MadeUpPushKit } from '../../../tests/support/MadeUpPushKit.ts';
import { MessageStatus, newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VLChatBinding } from '../hub/VLChatBinding.ts';
import type { VLApp } from '../VLApp.ts';
import { askForNotices } from './askForNotices.ts';

test.each(['the text is stored first', 'they go back first'])(
  'whoever writes and goes back is asked once: %s',
  (first) => {
    vi.stubGlobal('window', { navigator: { userActivation: { isActive: true } } });
    onTestFinished(() => void vi.unstubAllGlobals());
    const hub = new VLChatBinding();
    const cache = { getForeverData: () => undefined, saveForeverData: async () => {} };
    const stack = { canPop: true, entries: new ValueNotifier<unknown>([]) };
    const kit = Object.assign(new MadeUpPushKit(), { permission: 'default' });
    const asking = vi.spyOn(kit, 'requestPermission');
    askForNotices(
      { client: { cache, hub }, navigator: { stack } } as unknown as VLApp,
      kit,
      () => {},
    );

    const message = newMessage({ messageId: 'hello', status: MessageStatus.sending });
    const store = () => hub.tell('didReceiveMessageCallback', message);
    const goBack = () => {
      stack.canPop = false;
      stack.entries.value = [];
    };
    const steps = first === 'they go back first' ? [goBack, store] : [store, goBack];
    steps[0]?.();
    expect(asking).not.toHaveBeenCalled();
    for (const step of [...steps.slice(1), ...steps]) step();
    expect(asking).toHaveBeenCalledOnce();
  },
);

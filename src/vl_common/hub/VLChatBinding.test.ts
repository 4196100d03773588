import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import { withResolvers } from '../../platform/threads/withResolvers.ts';
import { VLChatBinding } from './VLChatBinding.ts';

test('every observer hears of a message in turn, also when one fails or leaves', () => {
  const hub = new VLChatBinding();
  const heard: string[] = [];
  const log = vi.spyOn(console, 'error').mockReturnValue();
  hub.addObserver({
    didReceiveMessageCallback() {
      heard.push('first');
      leave();
      throw new Error('broken');
    },
  });
  const leave = hub.addObserver({ didReceiveMessageCallback: () => heard.push('second') });
  hub.addObserver({ didReceiveMessageCallback: ({ messageId }) => heard.push(messageId) });
  hub.tell('didReceiveMessageCallback', newMessage({ messageId: 'third' }));
  expect(heard).toEqual(['first', 'third']);
  expect(log).toHaveBeenCalledOnce();
});

test('screens see whether the relay of their circle can be reached', async ({ ann, peers }) => {
  const { circleRelayStatus } = ann.client.hub;
  expect(circleRelayStatus.value).toBe(ConnectStatus.open);
  await peers.close();
  await vi.waitFor(() => expect(circleRelayStatus.value).not.toBe(ConnectStatus.open), 5000);
  await ann.client.login.logoutAccount();
  expect(circleRelayStatus.value).toBe(ConnectStatus.open);
});

test('screens see that people have to wait for what they have missed', async ({
  ann,
  bob,
  relay,
}) => {
  await ann.enterCircle(relay.url);
  await startGroup(ann, [bob]);
  const { isLate } = ann.client.hub;
  const { promise: hasCome, resolve: come } = withResolvers();
  relay.toClient = async (frame) => {
    await hasCome;
    return [frame];
  };
  ann.core.circle.connect.resetConnection();
  await vi.waitFor(() => expect(isLate.value).toBe(true), 5000);
  come();
  await vi.waitFor(() => expect(isLate.value).toBe(false), 5000);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await ann.core.circle.connect.connect(relay.url, RelayKind.inbox);
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  expect(isLate.value).toBe(false);
});

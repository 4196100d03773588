import { expect, test, vi } from 'vitest';
import { startPeers } from '../../../../dev/startPeers.ts';
import { newDevice } from '../../../../tests/clients/newDevice.ts';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../../nostr/Event.ts';
import { RunningWork } from '../thread/RunningWork.ts';
import { Connect } from './Connect.ts';
import { EventCache } from './EventCache.ts';
import { RelayKind } from './RelayKind.ts';

test('an event goes to a relay and comes back', async () => {
  const peers = await startPeers();
  const { threads, connections } = newDevice();
  const signer = await newSigner();
  const connect = new Connect({
    openSocket: async (url) => connections.openSocket(url),
    readFrames: threads.runOtherTask.readFrames,
    signer,
    eventCache: new EventCache(),
    work: new RunningWork(),
  });
  expect(await connect.connectRelays([peers.relayUrl], RelayKind.circleRelay)).toBe(true);
  const event = await Event.from({ kind: 9, content: 'hi' }, signer);
  expect(await connect.sendEvent(event)).toEqual({ eventId: event.id, status: true, message: '' });
  const got: string[] = [];
  connect.addSubscription([{ kinds: [9] }], ({ content }) => void got.push(content), {
    eoseCallBack: ({ status }) => void got.push(String(status)),
  });
  await vi.waitFor(() => expect(got).toEqual(['hi', 'true']));
  connect.closeAllConnects();
  await peers.close();
});

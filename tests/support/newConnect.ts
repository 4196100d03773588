import { onTestFinished } from 'vitest';
import { AboutRelays } from '../../src/chatcore/common/network/AboutRelays.ts';
import { Connect } from '../../src/chatcore/common/network/Connect.ts';
import type { ConnectNeeds } from '../../src/chatcore/common/network/connect/ConnectNeeds.ts';
import { EventCache } from '../../src/chatcore/common/network/EventCache.ts';
import { RunningWork } from '../../src/chatcore/common/thread/RunningWork.ts';
import { newDevice } from '../clients/newDevice.ts';
import { newSigner } from './newSigner.ts';

/** The connections of somebody new, until the test ends. */
export async function newConnect(needs: Partial<ConnectNeeds> = {}): Promise<Connect> {
  const { threads, connections } = newDevice();
  const work = new RunningWork();
  const connect = new Connect({
    openSocket: async (url) => connections.openSocket(url),
    readFrames: threads.runOtherTask.readFrames,
    signer: await newSigner(),
    eventCache: new EventCache(),
    aboutRelays: new AboutRelays(connections, work),
    work,
    ...needs,
  });
  onTestFinished(async () => {
    connect.closeAllConnects();
    await work.end(1000);
  });
  return connect;
}

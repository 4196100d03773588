import { expect, test, vi } from 'vitest';
import WebSocket from 'ws';
import { HubRadio } from '../src/platform/browser/HubRadio.ts';
import { startPeers } from './startPeers.ts';

const openSocket = async (url: string) => new WebSocket(url) as unknown as globalThis.WebSocket;

test('phones find and hear each other without a relay', async () => {
  const peers = await startPeers();
  const [ann, bob] = [0, 1].map(() => new HubRadio(peers.meshUrl, openSocket)) as [
    HubRadio,
    HubRadio,
  ];
  const heard: unknown[] = [];
  bob.onMessage = (sender, bytes) => heard.push([sender, ...bytes]);
  ann.onPeer = (peer) => heard.push(peer);

  expect(await ann.send(new Uint8Array([0]))).toBe(false);
  await ann.start('phone--a');
  await bob.start('phone--b');
  await vi.waitFor(() => expect(heard).toEqual(['phone--b']));
  expect(await ann.send(new Uint8Array([1, 2, 3]))).toBe(true);
  await vi.waitFor(() => expect(heard).toContainEqual(['phone--a', 1, 2, 3]));
  await ann.stop();
  expect(await ann.send(new Uint8Array([4]))).toBe(false);
  await peers.close();
});

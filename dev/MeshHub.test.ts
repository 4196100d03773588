/*
 * Lets several `HubRadio` objects talk through a real hub on this machine. Each `Phone` writes
 * what its radio reports into `news`, in order, and the tests poll that list, since everything
 * arrives asynchronously. Each test begins when Ann has seen Bob.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import WebSocket from 'ws';
import { HubRadio } from '../src/platform/browser/HubRadio.ts';
import { type Peers, startPeers } from './startPeers.ts';

const openSocket = async (url: string) => new WebSocket(url) as unknown as globalThis.WebSocket;

class Phone {
  readonly news: string[] = [];
  readonly radio: HubRadio;

  constructor({ meshUrl }: Peers, id: string) {
    this.radio = new HubRadio(meshUrl, openSocket);
    // The handlers are set before `start`, so no report is lost.
    this.radio.onChange = (isOn) => this.news.push(isOn ? 'on' : 'off');
    this.radio.onPeer = (peerId) => this.news.push(`sees ${peerId}`);
    this.radio.onMessage = (peerId, bytes) => this.news.push(`${bytes} from ${peerId}`);
    this.radio.start(id);
  }
}

let peers: Peers;
let ann: Phone;
let bob: Phone;
beforeEach(async () => {
  peers = await startPeers();
  ann = new Phone(peers, 'phone--a');
  // Ann must be connected before Bob starts, or the order of her news would not be certain.
  await expect.poll(() => ann.news).toEqual(['on']);
  bob = new Phone(peers, 'phone--b');
  await expect.poll(() => ann.news).toEqual(['on', 'sees phone--b']);
});
afterEach(async () => {
  // The first two tests have already stopped Bob, so `stop` has to bear a second call.
  for (const { radio } of [ann, bob]) radio.stop();
  await peers.close();
});

test('phones find and hear each other without a relay', async () => {
  expect(await ann.radio.send(new Uint8Array([1, 2, 3]))).toBe(true);
  expect(await ann.radio.send(new Uint8Array([4]), 'phone--c')).toBe(false);
  // The list is compared as a whole, so it also shows that the byte 4, meant for "phone--c", did
  // not reach Bob.
  await expect.poll(() => bob.news).toEqual(['on', 'sees phone--a', '1,2,3 from phone--a']);
  bob.radio.stop();
  await expect.poll(() => ann.radio.near.size).toBe(0);
  expect(await ann.radio.send(new Uint8Array([5]))).toBe(false);
});

test('a phone that comes back before its last connection has ended stays near', async () => {
  const again = new Phone(peers, 'phone--b');
  await expect.poll(() => again.news).toEqual(['on', 'sees phone--a']);
  // Ends the older of two connections with the same id. The newer one must keep "phone--b" in
  // `near`.
  bob.radio.stop();
  await again.radio.send(new Uint8Array([1]));
  await expect.poll(() => ann.news.at(-1)).toBe('1 from phone--b');
  expect([...ann.radio.near]).toEqual(['phone--b']);
  again.radio.stop();
});

test('a hub that goes away and comes back is found again', async () => {
  // Read before the hub closes, because the radios keep their address and find the new hub only at
  // the same port.
  const port = Number(new URL(peers.meshUrl).port);
  await peers.close();
  await expect.poll(() => ann.news.at(-1)).toBe('off');
  expect(ann.radio.near.size).toBe(0);
  // Assigned to the shared variable, so `afterEach` closes the new hub and not the old one.
  peers = await startPeers({ port });
  // The radios connect again by themselves, which may take longer than a poll usually waits.
  await expect.poll(() => ann.radio.near.size, { timeout: 5000 }).toBe(1);
  expect(await ann.radio.send(new Uint8Array([1]))).toBe(true);
});

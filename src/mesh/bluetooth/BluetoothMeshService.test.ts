import { afterEach, beforeEach, expect, test } from 'vitest';
import { MadeUpBluetooth } from '../../../tests/support/MadeUpBluetooth.ts';
import { BluetoothMeshService } from './BluetoothMeshService.ts';

const small = new Uint8Array(100).fill(1);
/** As long as every private text. */
const large = new Uint8Array(378).fill(2);

class Phone {
  readonly news: string[] = [];
  readonly radio: BluetoothMeshService;

  constructor(
    readonly id: string,
    readonly bluetooth: MadeUpBluetooth,
  ) {
    this.radio = new BluetoothMeshService(bluetooth);
    this.radio.onChange = (isOn) => this.news.push(isOn ? 'on' : 'off');
    this.radio.onPeer = (peerId) => this.news.push(`sees ${peerId}`);
    this.radio.onMessage = (peerId, { length }) => this.news.push(`${length} from ${peerId}`);
    this.radio.start(id);
  }
}

let air: ConstructorParameters<typeof MadeUpBluetooth>[0];
let ann: Phone;
let bob: Phone;
beforeEach(async () => {
  air = { phones: new Set(), visits: new Set() };
  ann = new Phone('phone--a', new MadeUpBluetooth(air));
  bob = new Phone('phone--b', new MadeUpBluetooth(air));
  // Each has found the other one.
  await expect.poll(() => air.visits.size).toBe(2);
});
afterEach(() => {
  ann.radio.stop();
  bob.radio.stop();
});

test('two phones meet once, and hear each packet once', async () => {
  expect(await ann.radio.send(small)).toBe(true);
  expect(await ann.radio.send(small, 'phone--b')).toBe(true);
  expect(await ann.radio.send(small, 'phone--c')).toBe(false);
  const heard = Array.from({ length: 3 }, () => '100 from phone--a');
  expect(bob.news).toEqual(['on', 'sees phone--a', ...heard]);
});

test('a phone that takes 185 bytes at once gets longer packets in pieces', async () => {
  bob.bluetooth.goAway();
  bob.bluetooth.longestWrite = 182;
  bob.bluetooth.comeBack();
  await expect.poll(() => air.visits.size).toBe(2);
  expect(await ann.radio.send(large, 'phone--b')).toBe(true);
  expect(bob.news.at(-1)).toBe('378 from phone--a');
  expect(ann.bluetooth.written).toEqual([{ length: 378, isAnswered: true }]);
});

test('whoever was out of reach is found again', async () => {
  bob.bluetooth.goAway();
  await expect.poll(() => ann.radio.near.size).toBe(0);
  expect(await ann.radio.send(small)).toBe(false);
  bob.bluetooth.comeBack();
  await expect.poll(() => ann.news).toEqual(['on', 'sees phone--b', 'sees phone--b']);
  expect(await ann.radio.send(small)).toBe(true);
});

test('what is turned off or forbidden comes back by itself', async () => {
  ann.bluetooth.set(false);
  expect([ann.news.at(-1), ann.radio.near.size]).toEqual(['off', 0]);
  await expect.poll(() => bob.radio.near.size).toBe(0);
  ann.bluetooth.set(true);
  await expect.poll(() => bob.radio.near.size).toBe(1);
  expect(ann.news).toEqual(['on', 'sees phone--b', 'off', 'on', 'sees phone--b']);
});

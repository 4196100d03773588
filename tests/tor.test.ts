import { expect, vi } from 'vitest';
import { localOperator } from '../dev/localOperator.ts';
import type { Peers } from '../dev/startPeers.ts';
import { Client } from '../src/app/Client.ts';
import { RelayKind } from '../src/chatcore/common/network/RelayKind.ts';
import { generate64RandomHexChars } from '../src/nostr/Keychain.ts';
import type { Connections } from '../src/platform/Connections.ts';
import { test } from './clients/clients.ts';
import { newDevice } from './clients/newDevice.ts';
import { eventually } from './support/eventually.ts';
import { newSigner } from './support/newSigner.ts';
import { SignerElsewhere } from './support/SignerElsewhere.ts';
import { TorPhone } from './support/TorPhone.ts';

const ONION = 'ws://circle.onion';

/** Connections that remember their sockets, and where all of them lead. The onion relay is the local one. */
class Way implements Connections {
  readonly to: string[] = [];
  readonly sockets: WebSocket[] = [];

  constructor(
    private readonly device: Connections,
    private readonly peers: Peers,
  ) {}

  get open(): WebSocket[] {
    return this.sockets.filter(({ readyState, CLOSING }) => readyState < CLOSING);
  }

  openSocket(url: string): WebSocket {
    this.to.push(url);
    const socket = this.device.openSocket(url.replace(ONION, this.peers.relayUrl));
    this.sockets.push(socket);
    return socket;
  }

  httpFetch(...request: Parameters<Connections['httpFetch']>): Promise<Response> {
    this.to.push(request[0]);
    return this.device.httpFetch(...request);
  }

  httpUpload(...upload: Parameters<Connections['httpUpload']>): Promise<Response> {
    this.to.push(upload[0]);
    return this.device.httpUpload(...upload);
  }
}

/** Somebody whose phone has Tor. */
function startPhone(peers: Peers) {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  const device = newDevice();
  const direct = new Way(device.connections, peers);
  const throughTor = new Way(device.connections, peers);
  const tor = new TorPhone(throughTor);
  const host = { ...device, connections: direct, tor };
  const start = () => new Client(host, localOperator(peers));
  return { start, host, tor, direct, throughTor };
}

async function join({ login }: Client, relayUrl: string): Promise<void> {
  if (!login.currentPubkey) await login.loginWithPrivateKey(generate64RandomHexChars());
  await login.joinCircle(relayUrl);
}

async function isConnected({ login }: Client): Promise<void> {
  await eventually(() => {
    const connect = login.state.value.core?.circle.connect;
    expect(connect?.relays([RelayKind.circleRelay])).toHaveLength(1);
  });
}

test('who has chosen Tor is connected as soon as it starts, and before through nothing else', async ({
  peers,
}) => {
  const { start, tor, direct, throughTor } = startPhone(peers);
  await start().appConfig.updateUseTorNetwork(true);
  tor.failures.push(...Array(10).fill('No network'));
  const client = start();
  await join(client, peers.relayUrl);
  await eventually(() => expect(client.tor.hasFailed.value).toBe(true));
  tor.failures.length = 0;
  await isConnected(client);
  expect(client.tor.hasFailed.value).toBe(false);
  expect(throughTor.to).toContain(peers.relayUrl);
  expect(direct.to).toEqual([]);
  await client.login.logoutAccount();
});

test('relays that are open change their way with the switch, also those of a remote signer', async ({
  peers,
}) => {
  const { start, direct, throughTor } = startPhone(peers);
  const client = start();
  const { uri } = await SignerElsewhere.start(peers.relayUrl, await newSigner());
  await client.login.loginWithNostrConnect(uri);
  await join(client, peers.relayUrl);
  await isConnected(client);
  const count = direct.open.length;
  expect(count).toBeGreaterThan(1);

  const before = direct.to.length;
  await client.appConfig.updateUseTorNetwork(true);
  expect(direct.open).toEqual([]);
  await isConnected(client);
  await eventually(() => expect(throughTor.open).toHaveLength(count));
  expect(direct.to).toHaveLength(before);

  await client.appConfig.updateUseTorNetwork(false);
  expect(throughTor.open).toEqual([]);
  await eventually(() => expect(client.tor.isTorEnabled).toBe(false));
  await isConnected(client);
  await eventually(() => expect(direct.open).toHaveLength(count));
  await client.login.logoutAccount();
});

test('a circle that is only in Tor keeps it running, whatever the switch says', async ({
  peers,
}) => {
  const { start, tor, direct } = startPhone(peers);
  const client = start();
  tor.failures.push('No network');
  await join(client, ONION);
  await isConnected(client);
  await client.appConfig.updateUseTorNetwork(true);
  await client.appConfig.updateUseTorNetwork(false);
  await isConnected(client);
  expect(client.tor.isTorEnabled).toBe(true);
  expect(direct.to.filter((url) => url.includes('.onion'))).toEqual([]);
  await client.login.logoutAccount();
});

test('a picture at an onion address does not start Tor', async ({ peers }) => {
  const { start, tor, direct, throughTor } = startPhone(peers);
  const client = start();
  await join(client, peers.relayUrl);
  const { core } = client.login.state.value;
  const url = 'http://stranger.onion/picture.png';
  const picture = core && client.filesOf(core).pictures.show({ url }).address;
  await expect(picture).rejects.toThrow('needs Tor');
  expect([tor.log, throughTor.to]).toEqual([[], []]);
  expect(direct.to).not.toContain(url);
  await client.login.logoutAccount();
});

test('Tor is not on when the device has not kept the choice', async ({ peers }) => {
  const { start, host } = startPhone(peers);
  vi.spyOn(host.preferences, 'set').mockRejectedValue(new Error('No space left'));
  const { appConfig } = start();
  await expect(appConfig.updateUseTorNetwork(true)).rejects.toThrow();
  expect(appConfig.useTorNetworkNotifier.value).toBe(false);
});

import { type Event, generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sign, TestClient } from './relay/TestClient.ts';
import { type Peers, startPeers } from './startPeers.ts';

const [admin, guest] = [generateSecretKey(), generateSecretKey()];
const circle = ['tenant_id', 'c1'];
let peers: Peers;

beforeAll(async () => {
  peers = await startPeers();
  peers.tenants.create('c1', { administrator: getPublicKey(admin), invitationCode: 'welcome' });
});
afterAll(() => peers.close());

async function post(path: string, event: Event) {
  const response = await fetch(`${peers.hostedBase}/api/${path}`, {
    method: 'POST',
    body: JSON.stringify(event),
  });
  return response.json();
}

test('strangers are refused until they join with an invitation', async () => {
  const client = await TestClient.connect(`${peers.relayUrl}/c1`);
  const message = sign(guest, 10443);
  expect((await client.publish(message)).message).toContain('not a member of this tenant');
  const joined = await post(
    'join-with-invitation',
    sign(guest, 1, [['invitation_code', 'welcome']]),
  );
  expect(joined.data.relay_url).toBe(`${peers.hostedBase.replace('http', 'ws')}/c1`);
  expect((await client.publish(message)).isAccepted).toBe(true);
  const oneTimeKey = generateSecretKey();
  for (const kind of [445, 1059]) {
    expect((await client.publish(sign(oneTimeKey, kind))).isAccepted).toBe(true);
  }

  expect((await post('tenant-info', sign(guest, 20101, [circle]))).data.current_members).toBe(2);
  expect((await post('relay-address', sign(guest, 1))).relays).toMatchObject([{ tenant_id: 'c1' }]);
  expect((await post('s3', sign(guest, 1, [circle]))).data).toMatchObject({
    path_prefix: 'tenant-c1',
  });
  expect((await post('delete-tenant-files', sign(admin, 1, [circle]))).data.deleted_count).toBe(0);
});

test('the administrator manages the circle over the relay; answers come inside a NOTICE', async () => {
  const client = await TestClient.connect(`${peers.relayUrl}/c1`);
  const manage = async (key: Uint8Array, kind: number, tags: string[][] = [], content = '') => {
    const request = sign(key, kind, tags, content);
    client.send('EVENT', request);
    const answer = JSON.parse((await client.next('NOTICE'))[0]);
    expect(answer).toMatchObject({ kind: 20300, tags: [['e', request.id]] });
    return JSON.parse(answer.content);
  };
  expect((await manage(admin, 20202)).data.members).toHaveLength(2);
  expect(await manage(guest, 20102, [], '{"name":"Mine"}')).toMatchObject({ status: 'error' });
  expect(await manage(admin, 20102, [], '{}')).toMatchObject({ status: 'error' });
  expect(await manage(admin, 20102, [], '{"name":"Ours"}')).toMatchObject({
    data: { name: 'Ours' },
  });
  expect((await manage(admin, 20210)).data.code).toBe('welcome');
  expect((await manage(admin, 20214)).data.code).not.toBe('welcome');
  expect(await manage(admin, 20201, [['member_pubkey', getPublicKey(guest)]])).toMatchObject({
    status: 'success',
  });
  expect(await manage(admin, 20103)).toMatchObject({ status: 'success' });
  expect(await post('tenant-info', sign(admin, 20101, [circle]))).toEqual({
    code: 'TENANT_NOT_FOUND',
  });
});

import { expect, vi } from 'vitest';
import { localOperator } from '../../../../dev/localOperator.ts';
import { enterHosted, test } from '../../../../tests/clients/clients.ts';
import { say, startGroup } from '../../../../tests/clients/groups.ts';
import { Client } from '../../../app/Client.ts';
import { CircleApi } from '../../../chatcore/circle/hosted/CircleApi.ts';
import { withResolvers } from '../../../platform/threads/withResolvers.ts';

test('a circle that its service does not end is left alone, or taken off this device only and restored', async ({
  ann,
  bob,
  peers,
}) => {
  const { login, needs } = ann.client;
  await enterHosted(peers, ann, bob);
  await expect.poll(() => ann.core.tenant.isAdministrator).toBe(true);
  const chat = await startGroup(ann, [bob]);
  const { id = '' } = login.currentCircle ?? {};
  const before = { circles: login.state.value.account?.circles, core: ann.core };

  const manage = vi.spyOn(peers.tenants, 'manage');
  manage.mockReturnValue({ status: 'error', message: 'Not today' });
  const refusal = { name: 'RefusedByRelayError', message: 'Not today' };
  await expect(login.deleteCircle(id)).rejects.toMatchObject(refusal);

  manage.mockReturnValue(undefined);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const deletion = expect(login.deleteCircle(id)).rejects.toThrow('Request timeout');
  await vi.waitUntil(() => manage.mock.calls.length > 1);
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  await deletion;
  expect(ann.core).toBe(before.core);
  expect(login.state.value.account?.circles).toEqual(before.circles);

  expect(await login.removeCircleFromDevice(id)).toBe(true);
  expect(login.state.value.account?.circles).toHaveLength(1);
  await say(bob, chat, 'Where is Ann?');
  expect(await bob.core.circleMembers.getTenantInfoForRelay()).toMatchObject({ currentMembers: 2 });
  expect(bob.core.groups.groups.get(chat.privateGroupId)?.value.members).toHaveLength(2);

  const [address] = await new CircleApi(ann.signer, needs).getRelayAddresses();
  expect(await ann.enterCircle(address?.relayUrl ?? '')).toBe(true);
  await expect.poll(() => ann.core.tenant.isAdministrator).toBe(true);
});

test('whoever is no administrator leaves a circle alone, also without its service', async ({
  ann,
  bob,
  peers,
}) => {
  await enterHosted(peers, ann, bob);
  await expect.poll(() => bob.core.tenant.info.value?.currentMembers).toBe(2);
  const { login, needs } = bob.client;
  vi.spyOn(needs, 'httpFetch').mockRejectedValue(new Error('No network'));
  vi.spyOn(peers.tenants, 'manage').mockReturnValue({ status: 'error', message: 'No' });
  expect(await login.deleteCircle(login.currentCircle?.id ?? '')).toBe(true);
  expect(peers.tenants.all.get('family')?.members.size).toBe(2);
});

test('nothing is deleted while nobody knows whose circle it is', async ({ ann, peers }) => {
  const { login, needs } = ann.client;
  const fetch = vi.spyOn(needs, 'httpFetch').mockRejectedValue(new Error('No network'));
  peers.tenants.create('family', { administrator: ann.signer.publicKey });
  await ann.enterCircle(`${peers.hostedBase.replace('http', 'ws')}/family`);
  const { id = '' } = login.currentCircle ?? {};
  await expect(login.deleteCircle(id)).rejects.toMatchObject({ name: 'SilentServiceError' });
  expect(login.currentCircle?.id).toBe(id);
  fetch.mockRestore();

  await ann.core.tenant.refresh();
  peers.tenants.all.delete('family'); // as when only the answer to a request is lost
  expect(await login.deleteCircle(id)).toBe(true);
});

test('a circle goes with its entry in the list, also when the process ends in the middle', async ({
  ann,
  peers,
}) => {
  const { host, login, paths } = ann.client;
  const { id = '' } = login.currentCircle ?? {};
  await ann.enterCircle(`${peers.relayUrl}/?other`);
  const remove = paths.deleteCircleFolder.bind(paths);
  const { promise: isDead, resolve: goOn } = withResolvers();
  const deletion = new Promise((resolve) => {
    vi.spyOn(paths, 'deleteCircleFolder').mockImplementation(async (...circle) => {
      resolve(await remove(...circle));
      await isDead;
      return false;
    });
  });
  const removal = login.removeCircleFromDevice(id);
  await deletion;
  const next = new Client(host, localOperator(peers)).login;
  const isBack = await next.autoLogin();
  goOn();
  await removal.catch(() => {}); // its database is another one's by now
  expect(isBack).toBe(true);
  expect(next.state.value.account?.circles).toEqual([next.currentCircle]);
});

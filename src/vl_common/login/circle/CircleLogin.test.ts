import { expect, vi } from 'vitest';
import { enterHosted, test } from '../../../../tests/clients/clients.ts';
import { say, startGroup } from '../../../../tests/clients/groups.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { RelayKind } from '../../../chatcore/common/network/RelayKind.ts';
import { Event } from '../../../nostr/Event.ts';

const namesOf = ({ client }: Person) =>
  client.login.state.value.account?.circles.map(({ name }) => name);
/** Returns the texts that are stored in the person's current circle. */
const readAll = async ({ core }: Person) => {
  const messages = await core.messages.loadMessagesFromDB({ messageTypes: ['text'] });
  return messages.map(({ decryptContent }) => decryptContent).sort();
};

test('two people meet in a plain circle, and then in a hosted one by its invitation', async ({
  ann,
  bob,
  peers,
}) => {
  const { invitationCode } = peers.tenants.create('family', { name: 'Family' });
  expect(await ann.acceptInvitation(invitationCode)).toBe(true);
  expect(await bob.acceptInvitation(invitationCode)).toBe(true);
  await expect.poll(() => namesOf(ann)).toEqual(['127.0.0.1', 'Family']);
  await expect.poll(() => bob.core.tenant.info.value?.currentMembers).toBe(2);
  expect([ann.core.tenant.isAdministrator, bob.core.tenant.isAdministrator]).toEqual([true, false]);
  await say(ann, await startGroup(ann, [bob]), 'Welcome');
  await expect.poll(() => readAll(bob)).toEqual(['Welcome']);
});

test('a circle is the same one however its address is written', async ({ ann, peers }) => {
  const { login } = ann.client;
  const { port } = new URL(peers.relayUrl);
  const { id } = login.currentCircle ?? {};
  for (const address of [`${peers.relayUrl}/`, `WS://0x7F.1:${port}`]) {
    await ann.enterCircle(address);
    expect(login.currentCircle?.id).toBe(id);
  }
  expect(namesOf(ann)).toHaveLength(1);
});

test('two circles on one host have different names', async ({ ann, peers }) => {
  for (const path of ['', '/second']) await ann.enterCircle(`${peers.relayUrl}${path}`);
  const secondName = `${new URL(peers.relayUrl).host}/second`;
  expect(namesOf(ann)).toEqual(['127.0.0.1', secondName]);
});

test('who leaves in the middle of a catch-up finds each circle with its own messages', async ({
  ann,
  bob,
  peers,
}) => {
  const { login } = ann.client;
  const plain = login.currentCircle;
  const plainChat = await startGroup(ann, [bob]);
  const { invitationCode } = peers.tenants.create('family');
  await Promise.all([ann.acceptInvitation(invitationCode), bob.acceptInvitation(invitationCode)]);
  const hosted = login.currentCircle;
  if (!plain || !hosted) throw new Error('Not in a circle');
  const hostedChat = await startGroup(ann, [bob]);
  await ann.leaveCircle();

  await say(bob, hostedChat, 'hosted');
  await bob.enterCircle(peers.relayUrl);
  const texts = Array.from({ length: 40 }, (_, i) => `plain ${String(i).padStart(2, '0')}`);
  for (const text of texts) await say(bob, plainChat, text);

  // Of several switches at once, the last one counts.
  await Promise.all([plain, hosted, plain, hosted].map((circle) => login.switchToCircle(circle)));
  expect(login.currentCircle?.id).toBe(hosted.id);
  await expect.poll(() => readAll(ann)).toEqual(['hosted']);
  await login.switchToCircle(plain);
  await expect.poll(() => readAll(ann)).toEqual(texts);
  await login.switchToCircle(hosted);
  expect(await readAll(ann)).toEqual(['hosted']);
});

test('nobody waits for the circle service when they leave', async ({ ann, peers }) => {
  const { needs } = ann.client;
  const asked = vi.spyOn(needs, 'httpFetch').mockImplementation(
    (_, request) =>
      new Promise((_, reject) => {
        request?.signal?.addEventListener('abort', () => reject(new Error('Left')));
      }),
  );
  peers.tenants.create('family');
  await ann.enterCircle(`${peers.hostedBase.replace('http', 'ws')}/family`);
  await expect
    .poll(() => asked)
    .toHaveBeenCalledWith(expect.stringMatching('tenant-info'), expect.anything());
  const [, request] = asked.mock.calls.find(([url]) => url.includes('tenant-info')) ?? [];
  const leaving = ann.leaveCircle();
  await expect.poll(() => request?.signal?.aborted).toBe(true);
  await leaving;
});

test('when a circle cannot be entered the user is back, and a new one leaves nothing behind', async ({
  ann,
}) => {
  const { login, host, needs } = ann.client;
  const { account, circle } = login.state.value;
  const databases = await host.storage.list();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const onCircleChange = vi.fn();
  login.addObserver({ onCircleChange });
  const { openStorage } = needs;
  const open = vi.spyOn(needs, 'openStorage').mockImplementationOnce(async (...values) => {
    await (await openStorage(...values)).database.close();
    throw new Error('The disk is full');
  });
  const failure = { message: 'Login circle failed', circleId: expect.any(String) };
  await expect(login.joinCircle('ws://127.0.0.1:1')).rejects.toMatchObject(failure);
  expect(onCircleChange.mock.calls).toEqual([[false], [true]]);
  expect(login.state.value).toMatchObject({ account, circle });
  expect(await readAll(ann)).toEqual([]);
  expect(await host.storage.list()).toEqual(databases);
  open.mockRestore();
  log.mockRestore();
});

test('somebody who has to leave a hosted circle learns of it, and keeps its chats until they delete them', async ({
  ann,
  bob,
  peers,
}) => {
  const { invitationCode } = peers.tenants.create('family', { name: 'Family' });
  await ann.acceptInvitation(invitationCode);
  await bob.acceptInvitation(invitationCode);
  await expect.poll(() => namesOf(bob)).toContain('Family');
  await say(ann, await startGroup(ann, [bob]), 'Keep this');
  await expect.poll(() => readAll(bob)).toEqual(['Keep this']);
  const onCircleLost = vi.fn();
  bob.client.login.addObserver({ onCircleLost });

  const liar = await ScriptedRelay.start((say, type, event) => {
    if (type === 'EVENT') say('OK', event.id, false, 'blocked: tenant not found');
  });
  const { connect } = bob.core.circle;
  await connect.connectRelays([liar.url], RelayKind.general);
  const event = await Event.from({ kind: 1 }, bob.signer);
  expect(await connect.sendEvent(event, { toRelays: [liar.url] })).toMatchObject({ status: false });

  await ann.core.circleMembers.removeMember(bob.signer.publicKey);
  await bob.core.tenant.refresh();
  const later = performance.now() + 60_000;
  vi.spyOn(performance, 'now').mockReturnValue(later);
  await bob.core.tenant.refresh();
  await expect.poll(() => onCircleLost.mock.calls.length).toBe(1);
  expect(onCircleLost.mock.lastCall).toEqual([
    expect.objectContaining({ name: 'Family' }),
    'removed',
  ]);
  await bob.restartApp();
  expect(await readAll(bob)).toEqual(['Keep this']);

  bob.core.circleConfig.saveConfig({ isKeptAfterLoss: true });
  await bob.acceptInvitation(invitationCode);
  await expect.poll(() => bob.core.circleConfig.current.value.isKeptAfterLoss).toBe(false);

  const { login } = bob.client;
  expect(await login.removeCircleFromDevice(login.currentCircle?.id ?? '')).toBe(true);
  expect(namesOf(bob)).toEqual(['127.0.0.1']);
  expect(bob.core.circle.relay).toBe(peers.relayUrl);
});

test('a circle goes with all that is in it; a hosted one ends with its administrator', async ({
  ann,
  peers,
}) => {
  const { login, host } = ann.client;
  await enterHosted(peers, ann);
  const [plain, hosted] = login.state.value.account?.circles ?? [];
  if (!plain || !hosted) throw new Error('Not in two circles');
  await login.switchToCircle(plain);

  expect(await login.deleteCircle('unknown')).toBe(false);
  expect(await login.deleteCircle(hosted.id)).toBe(true);
  expect(peers.tenants.all.has('family')).toBe(false);
  expect(login.currentCircle?.id).toBe(plain.id);
  expect(await host.storage.list()).not.toContain(`${login.currentPubkey}-${hosted.id}`);

  expect(await login.deleteCircle(plain.id)).toBe(true);
  expect(login.isLoginCircle).toBe(false);
  expect(await ann.restartApp()).toBe(true);
  expect(ann.client.login.state.value.account?.circles).toEqual([]);
});

test('a circle of one’s own relay has a private name, a hosted one the name that its administrator gives it', async ({
  ann,
  bob,
  peers,
}) => {
  const rename = ({ client: { login } }: Person, name: string) =>
    login.updateCircleName(login.currentCircle?.id ?? '', name);
  await rename(ann, '  Home\n');
  expect(namesOf(ann)).toEqual(['Home']);
  expect(namesOf(bob)).toEqual(['127.0.0.1']);

  const { invitationCode } = peers.tenants.create('family', { name: 'Family' });
  await ann.acceptInvitation(invitationCode);
  await bob.acceptInvitation(invitationCode);
  await expect(rename(ann, 'HOME')).rejects.toMatchObject({ name: 'TakenNameError' });
  await expect(rename(ann, '\u200b')).rejects.toMatchObject({ name: 'EmptyInputError' });
  await expect(rename(bob, 'Mine')).rejects.toMatchObject({ name: 'RefusedByRelayError' });
  await rename(ann, 'The Linds');
  await bob.core.tenant.refresh();
  await expect.poll(() => namesOf(bob)).toEqual(['127.0.0.1', 'The Linds']);
  expect(namesOf(ann)).toEqual(['Home', 'The Linds']);
});

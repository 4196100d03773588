import { generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { expect, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { sign, TestClient } from '../../../dev/relay/TestClient.ts';
import { test } from '../../../tests/clients/clients.ts';
import { add, meet, say, startGroup } from '../../../tests/clients/groups.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { type Script, ScriptedRelay } from '../../../tests/support/ScriptedRelay.ts';
import { ModerationDBISAR } from '../chat/relayGroups/ModerationDBISAR.ts';

/** Somebody in the circle whose push relay is another one. */
async function signUpWith(
  relay: ScriptedRelay,
  peers: Parameters<typeof localOperator>[0],
): Promise<Person> {
  const operator = localOperator(peers);
  const pushRelay = { address: relay.url };
  const endpoints = { ...operator.endpoints, pushRelay };
  const person = await Person.signUp({ ...operator, endpoints });
  await person.enterCircle(peers.relayUrl);
  return person;
}

test('of several choices in a row the last one holds, and the registration is in no list', async ({
  ann,
  peers,
}) => {
  const { notifications } = ann.core;
  const me = ann.signer.publicKey;
  const choices = [me, '', me, '', me];
  const answers = await Promise.all(
    choices.map((id) => notifications.updateNotificationDeviceId(id)),
  );
  expect(answers.map(({ status }) => status)).toEqual(choices.map(() => true));
  const [description] = peers.relay.events().filter(({ kind }) => kind === 39000);
  expect(description?.tags).toEqual(
    expect.arrayContaining([
      ['d', me],
      ['name', 'Sovna'],
      ['about', JSON.stringify(['REQ', me, { '#p': [me] }])],
      ['private'],
      ['closed'],
    ]),
  );
  expect(await ann.core.circle.database.find(ModerationDBISAR)).toHaveLength(choices.length);
  expect(await notifications.updateNotificationDeviceId(me)).toMatchObject({
    message: 'already updated',
  });
  await ann.client.login.logoutAccount();
  const [last] = peers.relay.events().filter(({ kind }) => kind === 39000);
  expect(last?.tags).toContainEqual(['about', JSON.stringify(['REQ', '', { '#p': [me] }])]);
  expect(peers.relay.events().filter(({ kind }) => kind === 10009)).toEqual([]);
});

test('a description counts only when the relay has signed it', async ({ peers }) => {
  const [relayKey, stranger] = [generateSecretKey(), generateSecretKey()];
  let author = stranger;
  const script: Script = (say, type, first, ...filters) => {
    if (type === 'EVENT') say('OK', first.id, true, '');
    if (type !== 'REQ') return;
    const [me] = filters[0]['#d'] ?? [];
    const about = JSON.stringify(['REQ', me]);
    if (me)
      say(
        'EVENT',
        first,
        sign(author, 39000, [
          ['d', me],
          ['about', about],
        ]),
      );
    say('EOSE', first);
  };
  const relay = await ScriptedRelay.start(script);
  const ann = await signUpWith(relay, peers);
  vi.spyOn(ann.client.needs, 'httpFetch').mockImplementation(async () =>
    Response.json({ pubkey: getPublicKey(relayKey) }),
  );
  const { notifications } = ann.core;
  const kindsAfterRegistering = async () => {
    relay.heard.length = 0;
    await notifications.updateNotificationDeviceId(ann.signer.publicKey);
    return relay.heardOf('EVENT').map((event) => (event as { kind: number }).kind);
  };
  expect(await kindsAfterRegistering()).toEqual([9007, 9002]);
  author = relayKey;
  expect(await kindsAfterRegistering()).toEqual([]);
  await ann.leaveCircle();
});

test('what people would read wakes them, and a new key signs it each time', async ({
  ann,
  bob,
  cid,
  peers,
}) => {
  const listener = await TestClient.connect(peers.relayUrl);
  const wakenBy = async (act: () => Promise<unknown>) => {
    listener.send('REQ', 'wake', { kinds: [20285] });
    await listener.next('EOSE');
    await act();
    const [, event] = await listener.next('EVENT');
    return event;
  };
  await meet(ann, cid);
  const chat = await startGroup(ann, [bob]);
  const events = [
    await wakenBy(() => say(ann, chat, 'Hello')),
    await wakenBy(() => say(ann, chat, 'Are you there?')),
  ];
  const recipients = [['p', bob.signer.publicKey]];
  expect(events.map(({ tags, content }) => [tags, content])).toEqual([
    [recipients, ''],
    [recipients, ''],
  ]);
  const keys = new Set([ann.signer.publicKey, ...events.map(({ pubkey }) => pubkey)]);
  expect(keys.size).toBe(3);
  const message = await ann.core.messages.loadMessagesFromDB({ groupId: chat.privateGroupId });
  await ann.core.groups.chat.deleteMLSGroupMessages([message[0]?.messageId ?? ''], chat, true);
  ann.core.circleConfig.saveConfig({ allowSendNotification: false });
  await say(ann, chat, 'Nobody wakes you');
  ann.core.circleConfig.saveConfig({ allowSendNotification: true });
  const invitation = await wakenBy(() => add(ann, chat, cid));
  expect(invitation.tags).toEqual([['p', cid.signer.publicKey]]);
});

test('a push relay that never answers holds up neither messages nor the logout', async ({
  bob,
  peers,
}) => {
  const ann = await signUpWith(await ScriptedRelay.start(), peers);
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const chat = await startGroup(ann, [bob]);
  void ann.core.notifications.updateNotificationDeviceId(ann.signer.publicKey).catch(() => {});
  expect((await say(ann, chat, 'Hello')).status).toBe(true);
  const start = performance.now();
  await ann.client.login.logoutAccount();
  expect(performance.now() - start).toBeLessThan(4000);
  log.mockRestore();
});

import { expect, vi } from 'vitest';
import { startPeers } from '../../../../dev/startPeers.ts';
import { extendedTest as test } from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event, type EventDraft } from '../../../nostr/Event.ts';

const describe = (name: string) => JSON.stringify({ name, about: 'Trains', picture: '' });

async function publish({ core, signer }: Person, draft: EventDraft, relay = core.circle.relay) {
  const event = await Event.from(draft, signer);
  await core.circle.connect.connectRelays([relay], 'temp');
  const { status, message } = await core.circle.connect.sendEvent(event, { toRelays: [relay] });
  expect(status, message).toBe(true);
  return event;
}

const create = (person: Person, relay?: string) =>
  publish(person, { kind: 40, content: describe(`Railways on ${relay}`) }, relay);

const write = (person: Person, channelId: string, values: Partial<EventDraft>, relay?: string) =>
  publish(person, { kind: 42, tags: [['e', channelId, '', 'root']], ...values }, relay);

async function textsIn({ core }: Person, groupId: string): Promise<string[]> {
  const messages = await core.messages.loadMessagesFromDB({ groupId, since: 0 });
  return messages.map(({ decryptContent }) => decryptContent);
}

test('whatever anybody writes in a channel is a text that only the relay has brought', async ({
  ann,
  bob,
  cid,
}) => {
  const { id } = await create(ann);
  const secret = {
    contentType: 'encryptedImage',
    content: 'https://a.example/b',
    decryptSecret: 'c',
  };
  const notice = { contentType: 'system', content: '{"kind":"removed"}' };
  await write(ann, id, { content: 'Hello' });
  await write(ann, id, { content: JSON.stringify(secret) });
  await write(ann, id, { content: JSON.stringify(notice) });
  await bob.core.account.blockList.addToBlockList(cid.signer.publicKey);
  await write(cid, id, { content: 'Buy this' });
  expect(await bob.core.channels.find(id)).toBe(true);
  bob.core.channels.add(id);
  await eventually(async () => expect(await textsIn(bob, id)).toHaveLength(3));
  const messages = await bob.core.messages.loadMessagesFromDB({ groupId: id });
  expect(messages.map(({ type }) => type)).not.toContain('system');
  expect(messages.map(({ decryptSecret }) => decryptSecret)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);

  // Anybody may react there, and whoever is back finds it all.
  const told = vi.spyOn(bob.callBacks.messages, 'actionsCallBack');
  const [message] = messages;
  const tags = [['e', message?.messageId ?? '']];
  const reaction = await Event.from({ kind: 7, content: '+', tags }, cid.signer);
  await bob.core.moment.handleReactionEvent(reaction);
  expect(told).toHaveBeenCalledOnce();
  expect(await bob.restartApp()).toBe(true);
  await write(ann, id, { content: 'Later' });
  await eventually(async () => expect(await textsIn(bob, id)).toContain('Later'));
  expect(await textsIn(bob, id)).toHaveLength(4);
  expect(bob.core.channels.getChannelNotifier(id).value).toMatchObject({ mute: true });
});

test('only its creator describes a channel, and the newest description counts', async ({
  ann,
  bob,
}) => {
  const { id } = await create(ann);
  const now = currentUnixTimestampSeconds();
  const rename = (person: Person, name: string, createdAt: number) =>
    publish(person, { kind: 41, tags: [['e', id, '']], content: describe(name), createdAt });
  await rename(ann, 'Steam', now);
  await rename(ann, 'Older', now - 10);
  await rename(bob, 'Forged', now + 10);
  await bob.core.account.syncMe({ channelsList: ['no id', id] });
  const channel = bob.core.channels.getChannelNotifier(id);
  await eventually(() => expect(channel.value.name).toBe('Steam'));
  expect(channel.value).toMatchObject({ creator: ann.signer.publicKey, updateTime: now });
});

test('the newest messages come first, and older ones when people read back to them', async ({
  ann,
  bob,
}) => {
  const { id } = await create(ann);
  const start = currentUnixTimestampSeconds() - 10_000;
  // One second fills a whole page.
  const times = Array.from({ length: 450 }, (_, i) => (i < 220 ? start : start + i));
  await Promise.all(times.map((createdAt, i) => write(ann, id, { content: `${i}`, createdAt })));
  await bob.core.channels.find(id);
  bob.core.channels.add(id);
  await eventually(async () => expect(await textsIn(bob, id)).toHaveLength(200));
  expect((await textsIn(bob, id)).at(0)).toBe('250');
  expect(await bob.core.channels.loadChannelMessages(id, start + 250)).toBe(false);
  expect(await bob.core.channels.loadChannelMessages(id, start + 249)).toBe(true);
  expect((await textsIn(bob, id)).length).toBeGreaterThan(270); // of the first second, fifty are kept
  while (await bob.core.channels.loadChannelMessages(id, 0));

  // Who opens it again finds the same.
  await bob.core.channels.remove(id);
  await write(ann, id, { content: 'Unheard' });
  bob.core.channels.add(id);
  await eventually(async () => expect(await textsIn(bob, id)).toHaveLength(200));
  expect((await textsIn(bob, id)).at(-1)).toBe('Unheard');

  // What the user has deleted does not come back, nor what was before it.
  bob.core.channels.giveUpOlder(id);
  await bob.core.messages.deleteGroupMessagesFromDB(id);
  expect(await bob.core.channels.loadChannelMessages(id, 0)).toBe(false);
  expect(await textsIn(bob, id)).toEqual([]);
});

test('a channel that was deleted here stays away while other apps list it, until it is wanted again', async ({
  ann,
  bob,
}) => {
  const [{ id }, { id: otherId }] = [await create(ann), await create(bob)];
  await write(ann, id, { content: 'Hello' });
  await write(ann, otherId, { content: 'Ahoy' });
  const list = (...channelsList: string[]) => bob.core.account.syncMe({ channelsList });
  const reads = (channelId: string, texts: string[]) =>
    eventually(async () => expect(await textsIn(bob, channelId)).toEqual(texts));
  await list(id);
  await reads(id, ['Hello']);
  await bob.core.channels.remove(id);
  await bob.restartApp();
  await list(id, otherId);
  await reads(otherId, ['Ahoy']);
  expect(await textsIn(bob, id)).toEqual([]);

  bob.core.channels.add(id); // from its link
  await reads(id, ['Hello']);
  await bob.core.channels.remove(id);
  await list(otherId);
  await list(id, otherId);
  await reads(id, ['Hello']);
});

test('a channel on another relay is heard of there only, and after a restart', async ({
  ann,
  bob,
}) => {
  const elsewhere = await startPeers();
  const { relayUrl } = elsewhere;
  const { id } = await create(ann, relayUrl);
  const here = await create(ann);
  const { channels } = bob.core;
  expect(await channels.find(id)).toBe(false);
  channels.add(here.id);
  expect(await channels.findOn(relayUrl, 'ab'.repeat(32))).toBe(false);
  expect(bob.core.circle.connect.webSockets.has(relayUrl)).toBe(false);
  expect(await channels.findOn(relayUrl, id)).toBe(true);
  channels.add(id, relayUrl);
  await write(ann, id, { content: 'Hello' }, relayUrl);
  await write(ann, here.id, { content: 'Not there' }, relayUrl);
  await eventually(async () => expect(await textsIn(bob, id)).toEqual(['Hello']));
  await bob.restartApp();
  await write(ann, id, { content: 'Again' }, relayUrl);
  await eventually(async () => expect(await textsIn(bob, id)).toEqual(['Hello', 'Again']));
  expect(await textsIn(bob, here.id)).toEqual([]);
  await bob.core.channels.remove(id);
  expect(bob.core.circle.connect.webSockets.has(relayUrl)).toBe(false);
  await elsewhere.close();
});

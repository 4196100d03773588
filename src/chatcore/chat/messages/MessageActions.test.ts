import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { bech32 } from '@scure/base';
import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { keysOf } from '../../../../tests/clients/groups.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { Event } from '../../../nostr/Event.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { GroupDBISAR, newGroup } from '../privateGroups/GroupDBISAR.ts';
import { newMessage } from './MessageDBISAR.ts';

const react = (messageId: string, content: string, signer: Signer) =>
  Event.from({ kind: 7, tags: [['e', messageId]], content }, signer);

test('a reaction reaches its message once, whichever of them comes first', async ({ ann, bob }) => {
  const { messages, notes } = ann.core;
  const told = vi.spyOn(ann.callBacks.messages, 'actionsCallBack');
  const heart = await react('a', '❤️', bob.signer);
  const smile = await react('a', '🙂', bob.signer);
  await messages.actions.handleReactionEvent(heart);
  messages.saveMessageToDB(newMessage({ messageId: 'a', sender: bob.signer.publicKey }));
  await Promise.all([smile, smile].map((event) => messages.actions.handleReactionEvent(event)));
  expect(told).toHaveBeenCalledTimes(1);

  messages.actions.caughtUp('contacts');
  messages.actions.caughtUp('groups');
  await expect.poll(() => told.mock.calls.length).toBe(2);
  const { reactionEventIds = [] } = (await messages.loadMessageDBFromDB('a')) ?? {};
  expect(reactionEventIds).toEqual([smile.id, heart.id]);
  const reactions = await notes.getAll(reactionEventIds);
  expect(reactions.map(({ content }) => content)).toEqual(['🙂', '❤️']);
});

test('only people in a group react to its messages', async ({ ann, bob }) => {
  const { circle, messages } = ann.core;
  const told = vi.spyOn(ann.callBacks.messages, 'actionsCallBack');
  const reactIn = async (members: Person[]) => {
    const group = newGroup({ privateGroupId: 'group', members: keysOf(members) });
    circle.database.saveToDB(GroupDBISAR, group);
    const event = await react('a', String(members.length), bob.signer);
    await messages.actions.handleReactionEvent(event);
    return event.id;
  };
  messages.saveMessageToDB(newMessage({ messageId: 'a', groupId: 'group' }));
  await reactIn([ann]);
  const reactionEventIds = [await reactIn([ann, bob])];
  expect(told.mock.calls).toEqual([[expect.objectContaining({ reactionEventIds })]]);
});

test('only a readable invoice counts as paid', async ({ ann, bob }) => {
  const { messages, zapRecords } = ann.core;
  messages.saveMessageToDB(newMessage({ messageId: 'a' }));
  const invoice = bech32.encode('lnbc10u', [1], false);
  const pay = async (bolt11: string) => {
    const tags = [
      ['bolt11', bolt11],
      ['e', 'a'],
    ];
    await messages.actions.handleZapRecordEvent(await Event.from({ kind: 9735, tags }, bob.signer));
  };
  await pay(invoice);
  await expect(pay('lnbc1')).rejects.toThrow('This is no readable invoice');
  expect(await messages.loadMessageDBFromDB('a')).toMatchObject({ zapEventIds: [invoice] });
  expect(await zapRecords.get(invoice)).toMatchObject({ eventId: 'a', findEvent: true });
});

test('a link to a picture becomes one when its server says so in time', async ({ ann }) => {
  const asked: string[] = [];
  const server = createServer(({ method, url = '' }, response) => {
    asked.push(`${method} ${url}`);
    if (url !== '/slow') response.setHeader('content-type', `${url.slice(1)}/x`).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;

  const { messages, circle } = ann.core;
  const tell = vi.fn();
  for (const path of ['slow', 'text', 'image']) {
    const message = newMessage({
      messageId: path,
      decryptContent: `http://127.0.0.1:${port}/${path}`,
    });
    messages.saveMessageToDB(message);
    messages.lookAtLink(message, tell);
  }
  await expect.poll(() => tell.mock.calls).toEqual([[expect.objectContaining({ type: 'image' })]]);
  await circle.work.end(5000);
  expect(asked.sort()).toEqual(['HEAD /image', 'HEAD /slow', 'HEAD /text']);
  expect(tell).toHaveBeenCalledTimes(1);
});

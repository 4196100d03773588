import { expect, vi } from 'vitest';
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
  messages.actions.caughtUp('secretChats');
  await expect.poll(() => told.mock.calls.length).toBe(2);
  const { reactionEventIds = [] } = (await messages.loadMessageDBFromDB('a')) ?? {};
  expect(reactionEventIds).toEqual([smile.id, heart.id]);
  const reactions = await notes.getAll(reactionEventIds);
  expect(reactions.map(({ content }) => content)).toEqual(['🙂', '❤️']);
});

test('only people in a group react to its messages', async ({ ann, bob }) => {
  const { circle, messages, notes } = ann.core;
  const told = vi.spyOn(ann.callBacks.messages, 'actionsCallBack');
  const reactIn = async (members: Person[]) => {
    const group = newGroup({ privateGroupId: 'group', members: keysOf(members) });
    circle.database.saveToDB(GroupDBISAR, group);
    const event = await react('a', String(members.length), bob.signer);
    await messages.actions.handleReactionEvent(event);
    return event.id;
  };
  messages.saveMessageToDB(newMessage({ messageId: 'a', groupId: 'group' }));
  const outsider = await reactIn([ann]);
  const reactionEventIds = [await reactIn([ann, bob])];
  expect(told.mock.calls).toEqual([[expect.objectContaining({ reactionEventIds })]]);

  circle.database.saveToDB(
    GroupDBISAR,
    newGroup({ privateGroupId: 'group', members: keysOf([ann]) }),
  );
  for (const source of ['contacts', 'groups', 'secretChats'] as const)
    messages.actions.caughtUp(source);
  // Otherwise a removed member could have each start of the app read whatever they send.
  await expect.poll(() => notes.get(outsider)).toBeUndefined();
  expect(await notes.getAll(reactionEventIds)).toHaveLength(1);
});

test('nobody fills the memory with reactions', async ({ ann, bob }) => {
  const { messages } = ann.core;
  messages.saveMessageToDB(newMessage({ messageId: 'a', sender: bob.signer.publicKey }));
  const send = async (content: string) =>
    messages.actions.handleReactionEvent(await react('a', content, bob.signer));
  await expect(send('❤️'.repeat(2000))).rejects.toThrow('such length');
  await Promise.all(Array.from({ length: 400 }, (_, i) => send(String(i))));
  expect((await messages.loadMessageDBFromDB('a'))?.reactionEventIds).toHaveLength(300);
});

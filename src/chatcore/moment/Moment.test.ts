import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { Event } from '../../nostr/Event.ts';
import { messageFromEvent } from '../chat/messages/MessageDBISAR.ts';
import { NotificationDBISAR } from './NotificationDBISAR.ts';

test('what people do with a note is counted once', async ({ ann, bob }) => {
  const { circle, moment, notes } = ann.core;
  const { connect, relay } = bob.core.circle;
  const note = await Event.from({ kind: 1, content: 'hello' }, ann.signer);
  await connect.sendEvent(note, { toRelays: [relay] });

  const by = (kind: number, tags: string[][]) => Event.from({ kind, tags }, bob.signer);
  const people = [
    ['p', ann.signer.publicKey],
    ['p', ''],
  ];
  const reply = await by(1, [['e', note.id, '', 'root'], ...people]);
  const quote = await by(1, [['q', note.id]]);
  const repost = await by(6, [['e', note.id]]);
  const reaction = await by(7, [['e', note.id]]);
  const lost = await by(7, [['e', 'ab'.repeat(32)]]);
  for (let times = 0; times < 2; times++) {
    await moment.handleNoteEvent(reply);
    await moment.handleNoteEvent(quote);
    await moment.handleRepostsEvent(repost);
    await moment.handleReactionEvent(reaction);
    await moment.handleReactionEvent(lost);
    // Now it has gathered something that must not be lost.
    await moment.handleNoteEvent(note);
  }
  expect(await notes.get(note.id)).toMatchObject({
    content: 'hello',
    replyCount: 1,
    quoteRepostEventIds: [quote.id],
    repostCount: 1,
    reactionCount: 1,
    reactionCountByMe: 0,
  });
  expect(await notes.get(lost.id)).toBeUndefined();
  expect(await circle.database.find(NotificationDBISAR)).toMatchObject([
    { notificationId: reply.id, kind: 1, associatedNoteId: note.id, author: bob.signer.publicKey },
  ]);
});

test('a private reaction waits for its message, and no relay hears of it', async ({ ann, bob }) => {
  const { circle, messages, moment } = ann.core;
  const told = vi.spyOn(ann.callBacks.messages, 'actionsCallBack');
  const ask = vi.spyOn(circle.connect, 'addSubscription');
  const message = await Event.from({ kind: 9, content: 'hello' }, ann.signer);
  const react = (content: string) =>
    Event.from({ kind: 7, tags: [['e', message.id]], content }, bob.signer);
  const early = await react('+');
  await moment.handleReactionEvent(early, true);
  messages.saveMessageToDB({ ...messageFromEvent(message), receiver: bob.signer.publicKey });
  const late = await react('-');
  await moment.handleReactionEvent(late, true);
  messages.actions.caughtUp('contacts');
  messages.actions.caughtUp('groups');
  messages.actions.caughtUp('secretChats');
  const reactionEventIds = [late.id, early.id];
  await expect
    .poll(() => told.mock.lastCall)
    .toEqual([expect.objectContaining({ reactionEventIds })]);
  expect(ask).not.toHaveBeenCalled();
});

import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Event } from '../../Event.ts';
import { Nip28 } from './Nip28.ts';

const ann = await newSigner();

test('a system message is marked, others are not', async () => {
  const root = ['e', 'channel', '', 'root'];
  const message = { channelId: 'channel', content: 'Ann invites Bob' };
  const invitation = { ...message, type: 'invite' as const, subContent: '{}' };
  const marked = await Nip28.sendChannelMessage(invitation, ann);
  expect(marked).toMatchObject({
    kind: 42,
    tags: [root, ['subContent', '{}'], ['type', 'invite']],
    content: 'Ann invites Bob',
  });
  expect(Nip28.getChannelMessage(marked)).toMatchObject({
    channelId: 'channel',
    sender: ann.publicKey,
    content: '{}',
    createTime: marked.createdAt,
  });
  const plain = await Nip28.sendChannelMessage(
    { ...message, type: 'message', subContent: '' },
    ann,
  );
  expect(plain.tags).toEqual([root]);
});

test('others read what a channel is now', async () => {
  const channel = { channelId: 'channel', name: 'Cats', about: 'Our cats', picture: 'https://cat' };
  const event = await Nip28.setChannelMetaData(
    { ...channel, relay: 'wss://relay', pinned: ['first', 'second'], members: ['bob'] },
    ann,
  );
  expect(event.content).toBe(
    '{"name":"Cats","about":"Our cats","picture":"https://cat","pinned":"first"}',
  );
  expect(Nip28.getChannelMetadata(event)).toEqual({
    ...channel,
    pinned: 'first',
    owner: ann.publicKey,
    relay: 'wss://relay',
    members: ['bob'],
    createdAt: 0,
    updateTime: event.createdAt,
  });
});

test('a new channel, described by another client', () => {
  const event = Event.unsigned(
    { kind: 40, content: '{"name":5,"picture":null,"relays":[]}' },
    'ann',
  );
  expect(Nip28.getChannelCreation(event)).toEqual({
    channelId: event.id,
    name: '5',
    about: '',
    picture: '',
    owner: 'ann',
    createdAt: event.createdAt,
    updateTime: 0,
  });
});

const whole = '{"name":"","about":"","picture":""}';
test.for([
  { kind: 40, tags: [['e', 'channel', '']], content: whole },
  { kind: 41, tags: [['e', 'channel', '']], content: '{"name":"","about":""}' },
  { kind: 41, tags: [['e', 'channel', '']], content: '[]' },
  { kind: 41, tags: [['e', 'channel', '']], content: '{' },
  { kind: 41, tags: [['e', 'channel']], content: whole },
  { kind: 41, tags: [['e', 'channel', ''], ['p']], content: whole },
  { kind: 41, tags: [], content: whole },
])('%j changes no channel', (draft) => {
  const event = Event.unsigned(draft, 'ann');
  expect(Nip28.getChannelMetadata(event)).toMatchObject({ channelId: event.id, updateTime: 0 });
});

test('what is no channel and no message is refused', () => {
  const creation = { kind: 40, content: 'null' };
  expect(() => Nip28.getChannelCreation(Event.unsigned(creation, 'ann'))).toThrow(
    'This is no object',
  );
  const note = Event.unsigned({ kind: 1 }, 'ann');
  expect(() => Nip28.getChannelCreation(note)).toThrow('1 is not nip28 compatible');
  expect(() => Nip28.getChannelMessage(note)).toThrow('1 is not nip28 compatible');
});

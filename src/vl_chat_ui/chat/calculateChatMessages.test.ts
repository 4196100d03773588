import { expect, test } from 'vitest';
import type { UIMessage } from '../models/UIMessage.ts';
import { sampleMessage } from './Chat.samples.tsx';
import { calculateChatMessages } from './calculateChatMessages.ts';

const NOON = new Date(2026, 2, 3, 12).getTime();

/** From `ann 0, ann 59 card, me 60`: who wrote, when in seconds, and what. The rows come back as `– Ann: ann`. */
function rows(conversation: string, showAuthorNames = true): string {
  const messages = conversation.split(', ').map((words): UIMessage => {
    const [id = '', seconds, isCard] = words.split(' ');
    const { profileRecord } = sampleMessage('').author;
    const createdAt = NOON + Number(seconds) * 1000;
    const text = sampleMessage('', { author: { id, profileRecord }, createdAt, isMe: id === 'me' });
    return isCard ? { ...text, type: 'custom', metadata: {} } : text;
  });
  return calculateChatMessages(messages.toReversed(), showAuthorNames)
    .map((item) => {
      if (item.kind === 'date') return '–';
      return item.showName ? 'name' : item.message.author.id;
    })
    .join(' ');
}

test.each([
  ['one message', 'ann 0', '– name'],
  ['a group lasts while less than a minute passes', 'ann 0, ann 60, ann 121', '– name ann name'],
  ['each person begins a group', 'ann 0, bob 1, ann 2', '– name name name'],
  ['nobody needs their own name', 'me 0, ann 1, me 2', '– me name me'],
  ['a name waits for the first text', 'ann 0 card, ann 9, ann 18', '– ann name ann'],
  ['or is dropped', 'ann 0 card, me 9, ann 18 card', '– ann me ann'],
  ['a quarter of an hour', 'ann 0, ann 899, ann 1799', '– name name – name'],
  ['midnight', 'me 43140, me 43260', '– me – me'],
  ['the clock went back', 'ann 60, ann 0', '– name ann'],
])('%s', (_, conversation, expected) => {
  expect(rows(conversation)).toBe(expected);
});

test('between two people there are no names', () => {
  expect(rows('ann 0, me 1, ann 2', false)).toBe('– ann me ann');
});

import { expect } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { newMessage } from './MessageDBISAR.ts';

test('a page holds each message once, in order', async ({ ann }) => {
  const { messages } = ann.core;
  for (const createTime of [3, 1, 2, 2]) {
    const messageId = crypto.randomUUID();
    messages.saveMessageToDB(newMessage({ messageId, groupId: 'g', createTime }));
  }
  const page = await messages.loadMessagesFromDB({ groupId: 'g' });
  expect(page.map(({ createTime }) => createTime)).toEqual([3, 2, 2, 1]);
});

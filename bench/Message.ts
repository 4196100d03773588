/*
 * Describes a message record for the database benchmarks and makes as many of them as asked. The
 * records depend on nothing but their index, so each run stores and reads the same data.
 */
import { type RecordWith, recordType } from '../src/chatcore/common/database/recordType.ts';

/** As wide as the largest record of the app. */
export const Message = recordType(
  'Message',
  'messageId',
  {
    messageId: 'text',
    sender: 'text',
    groupId: 'text',
    kind: 'integer',
    tags: 'text',
    content: 'text',
    createTime: 'integer',
    read: 'truth',
    decryptContent: 'text',
    type: 'text',
    status: 'integer?',
    plaintEvent: 'text',
    previewData: 'text?',
    expiration: 'integer?',
    reactionEventIds: 'texts?',
  },
  { indexes: [['groupId', 'createTime']] },
);
/**
 * Shares its name with the constant, so one import gives both the table's description and the type
 * of its rows.
 */
export type Message = RecordWith<typeof Message.fields>;

/** Returns messages of a hundred chats, all with different texts. */
export function messages(count: number): Message[] {
  // Gives ids of 64 digits. Message 107 gets the id 6b with zeros before it, sender 2, chat 7 and
  // the time 1,700,000,107, so neighbours in a chat lie a hundred seconds apart.
  const hex = (number: number) => number.toString(16).padStart(64, '0');
  return Array.from({ length: count }, (_, i) => {
    const content = `Message number ${i} says something of ordinary length, with a word or two more.`;
    return {
      messageId: hex(i),
      sender: hex(i % 7),
      groupId: hex(i % 100),
      kind: 9,
      tags: '[]',
      content,
      createTime: 1_700_000_000 + i,
      read: false,
      decryptContent: content,
      type: 'text',
      status: 1,
      plaintEvent: JSON.stringify({ id: hex(i), pubkey: hex(i % 7), kind: 9, tags: [], content }),
    };
  });
}

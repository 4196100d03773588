import { put } from '../src/chatcore/common/database/recordType.ts';
import { Message, messages } from './Message.ts';
import { openMessages } from './openMessages.ts';
import { medianTime } from './timing.ts';

export async function readMessages(): Promise<string[]> {
  const filled = await openMessages();
  const all = messages(100_000);
  const chat = all[0]?.groupId ?? '';
  while (all.length) await filled.database.write(put(Message, ...all.splice(0, 10_000)));
  await filled.close();

  const { database, close } = await openMessages();
  const newest = 'WHERE groupId = ? ORDER BY createTime DESC LIMIT 15';
  const time = await medianTime(() => database.find(Message, newest, [chat]));
  await close();
  return [`newest 15 of 100,000 messages: ${time.toFixed(2)} ms`];
}

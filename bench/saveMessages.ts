import { put, remove } from '../src/chatcore/common/database/recordType.ts';
import { Message, messages } from './Message.ts';
import { openMessages } from './openMessages.ts';
import { longestTask, ratio } from './timing.ts';

export async function saveMessages(): Promise<string[]> {
  const { tasks, database, close } = await openMessages();
  const many = messages(10_000);
  const times = await ratio(
    () => database.write(remove(Message, ''), put(Message, ...many)),
    () => tasks.replaceMessages(),
  );
  const burst = many.slice(0, 2000);
  const longest = await longestTask(async () => {
    for (const message of burst) database.saveToDB(Message, message);
    await database.find(Message, 'LIMIT 1');
  });
  await close();
  return [
    `write 10,000 messages at once: ${times.toFixed(2)} times the bare statement`,
    `save 2,000 messages one by one: longest main-thread task ${longest.toFixed(0)} ms`,
  ];
}

/*
 * Fills a circle with messages, then times loading the newest page of a chat while new messages
 * are still being saved, and looking up single messages by id.
 */
import type { Client } from '../src/app/Client.ts';
import { newMessage } from '../src/chatcore/chat/messages/MessageDBISAR.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';
import { messages } from './Message.ts';
import { medianTime, middleOf, RUNS, time } from './timing.ts';

const MESSAGES = 50_000;
const LOOKUPS = 1000;

/** Reads messages as a conversation does. */
export async function readChats(client: Client): Promise<string[]> {
  const { nostr } = client.needs;
  const signer = new KeySigner(await generateNewKeychain(nostr), nostr);
  const core = await enterCircle(client, signer, 'ws://127.0.0.1:1');
  // Makes 100 extra messages for each of `RUNS + 1` pages. `splice` then moves these into
  // `waiting` and leaves the first 50,000 in `all`.
  const all = messages(MESSAGES + 100 * (RUNS + 1)).map(newMessage);
  const waiting = all.splice(MESSAGES);
  const groupId = all[0]?.groupId ?? '';
  for (const message of all) core.messages.saveMessageToDB(message);

  const pages: number[] = [];
  while (waiting.length) {
    const newest = waiting.splice(0, 100);
    pages.push(
      await time(async () => {
        // The new messages all go to the one chat that is read, and the load starts without
        // waiting for them to be stored.
        for (const message of newest) core.messages.saveMessageToDB({ ...message, groupId });
        await core.messages.loadMessagesFromDB({ groupId, limit: 15 });
      }),
    );
    await core.messages.loadMessageDBFromDB(groupId); // waits until they are written
  }
  const lookups = await medianTime(async () => {
    // Looks up the last 1,000 one after another. The total is divided by that number below, so 250
    // ms would be reported as 0.25 ms.
    for (const { messageId } of all.slice(-LOOKUPS))
      await core.messages.loadMessageDBFromDB(messageId);
  });
  await core.circle.close();
  return [
    `newest 15 of a chat among 50,000 messages, while 100 wait to be written: ${middleOf(pages).toFixed(1)} ms`,
    `look up one of 50,000 messages: ${(lookups / LOOKUPS).toFixed(2)} ms`,
  ];
}

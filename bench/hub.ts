/*
 * Measures two things that can hold up a screen. First it sends messages through the client's hub
 * to two observers and looks for the longest task on the main thread. Then it enters a circle,
 * fills a search with people and times looking for a name, once through the immediate search and
 * once through the call made for a typed key.
 */
import type { Client } from '../src/app/Client.ts';
import { newUser } from '../src/chatcore/account/UserDBISAR.ts';
import { newMessage } from '../src/chatcore/chat/messages/MessageDBISAR.ts';
import { generate64RandomHexChars, generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { ValueNotifier } from '../src/platform/ValueNotifier.ts';
import { UserSearchManager } from '../src/vl_common/search/UserSearchManager.ts';
import { enterCircle } from './enterCircle.ts';
import { longestTask, medianTime } from './timing.ts';

/** How long screens wait for what everybody hears, and for people whose name is being typed. */
export async function hub(client: Client): Promise<string[]> {
  const heard: string[] = [];
  // Registers two observers that write into the same array, so a message has more than one
  // listener.
  for (const note of [heard, heard]) {
    client.hub.addObserver({
      didReceiveMessageCallback: ({ messageId }) => void note.push(messageId),
    });
  }
  // The remainder spreads the messages over 50 groups, 40 in each: message 0, 50 and 100 all go to
  // group 0.
  const messages = Array.from({ length: 2000 }, (_, i) =>
    newMessage({ messageId: `${i}`, groupId: `${i % 50}` }),
  );
  const longest = await longestTask(async () => {
    for (const message of messages) client.callBacks.groups.groupMessageCallBack(message);
  });

  const signer = new KeySigner(await generateNewKeychain(client.needs.nostr), client.needs.nostr);
  const core = await enterCircle(client, signer, 'wss://relay');
  // The names run from Person 0 to Person 4999. Apart from the capital, the text searched for
  // below occurs in 49, 490 to 499 and 4900 to 4999, which makes 111 names.
  const people = Array.from({ length: 5000 }, (_, i) => {
    const user = newUser(generate64RandomHexChars());
    return new ValueNotifier({ ...user, name: `Person ${i}` });
  });
  const search = new UserSearchManager(core.account, client.needs);
  await search.initialize(people);
  const found = await medianTime(() => search.searchImmediate('person 49'));
  const key = await medianTime(async () => search.search('person 49'));
  search.dispose();
  await core.circle.close();
  return [
    `2,000 messages through the hub: longest main-thread task ${longest.toFixed(0)} ms`,
    `find somebody among 5,000 people: ${found.toFixed(1)} ms, each key ${key.toFixed(1)} ms`,
  ];
}

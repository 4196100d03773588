/*
 * Signs a new account in, fills two circles and switches between them 15 times. Each switch gives
 * two times: the whole of it, and the part after its storage was opened. For the second one
 * `needs.openStorage` is wrapped during the measurement and put back afterwards, before the
 * account is deleted.
 */
import type { Client } from '../src/app/Client.ts';
import type { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import { MessageDBISAR, newMessage } from '../src/chatcore/chat/messages/MessageDBISAR.ts';
import { GroupDBISAR, newGroup } from '../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../src/chatcore/common/database/recordType.ts';
import { generate64RandomHexChars } from '../src/nostr/Keychain.ts';
import { messages } from './Message.ts';
import { middleOf, RUNS } from './timing.ts';

const GROUPS = 500;
const MESSAGES = 20_000;
const relays = ['ws://127.0.0.1:1', 'ws://127.0.0.1:2'];

/** How soon the chats of a full circle can be shown, from a tap on its name. */
export async function switchCircle({ login, needs }: Client): Promise<string[]> {
  await login.loginWithPrivateKey(generate64RandomHexChars());
  for (const relay of relays) {
    await login.joinCircle(relay);
    // Joining makes the new circle the current one, so each must be filled before the next is
    // joined.
    await fill(login.state.value.core);
  }
  const { circles = [] } = login.state.value.account ?? {};

  let opened = 0;
  // Kept because the wrapper calls it and because it has to be put back at the end.
  const { openStorage } = needs;
  Object.assign(needs, {
    openStorage: async (...values: Parameters<typeof openStorage>) => {
      const storage = await openStorage(...values);
      opened = performance.now();
      return storage;
    },
  });
  const entering: number[] = [];
  const switching: number[] = [];
  while (switching.length < RUNS) {
    const start = performance.now();
    // The index goes 0, 1, 0 and so on, so two switches in a row never have the same goal. With
    // fewer than two circles this fails instead of measuring nothing.
    await login.switchToCircle(circles[switching.length % 2] ?? fail());
    const end = performance.now();
    // A switch that resolved before all 500 groups were loaded would give too short a time.
    if (login.state.value.core?.groups.myGroups.size !== GROUPS) fail();
    // `opened` was set by the wrapper during this switch. If several storages were opened, the
    // last one counts.
    entering.push(end - opened);
    switching.push(end - start);
  }
  Object.assign(needs, { openStorage });
  await login.deleteAccount();
  return [
    `chats of a circle with 500 groups and 20,000 messages: ${middleOf(entering).toFixed(0)} ms after its database is open`,
    `switch to such a circle: ${middleOf(switching).toFixed(0)} ms`,
  ];
}

/**
 * An undefined `core` makes the default run, which throws.
 */
async function fill(core: ChatCoreManager = fail()): Promise<void> {
  const groups = Array.from({ length: GROUPS }, (_, i) => {
    const members = [core.circle.signer.publicKey, generate64RandomHexChars()];
    return newGroup({ privateGroupId: generate64RandomHexChars(), name: `Group ${i}`, members });
  });
  const ids = groups.map(({ privateGroupId }) => privateGroupId);
  // Deals the messages out in turn: message 503 goes to group 3, and each group gets 20,000 / 500
  // = 40.
  const records = messages(MESSAGES).map((message, i) =>
    newMessage({ ...message, groupId: ids[i % GROUPS] ?? '' }),
  );
  await core.circle.database.write(put(GroupDBISAR, ...groups), put(MessageDBISAR, ...records));
  await core.account.syncMe({ groupsList: ids });
}

function fail(): never {
  throw new Error('The circle is not there');
}

import { newUser, UserDBISAR } from '../../src/chatcore/account/UserDBISAR.ts';
import { GroupDBISAR, newGroup } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { middleOf, time } from '../timing.ts';
import { painted, shown } from './painted.ts';
import type { Screen } from './Screen.ts';

const MEMBERS = 100;
const ROUNDS = 7;

export const groupPage: Screen = {
  async store({ account, circle }) {
    const me = account.currentPubKey;
    const users = Array.from({ length: MEMBERS - 1 }, (_, i) => ({
      ...newUser(generate64RandomHexChars()),
      name: `Person ${i}`,
    }));
    const group = newGroup({
      privateGroupId: generate64RandomHexChars(),
      name: 'Choir',
      members: [me, ...users.map(({ pubKey }) => pubKey)],
      adminPubkeys: [me],
      isMLSGroup: true,
    });
    await circle.database.write(
      put(UserDBISAR, ...users),
      put(GroupDBISAR, group),
      put(ChatSessionModelISAR, sessionOfGroup(group, me)),
    );
    await account.syncMe({ groupsList: [group.privateGroupId] });
  },

  async measure({ navigator }) {
    const row = (await shown('li button')) as HTMLElement;
    row.click();
    await shown('textarea');
    const [pages, lists]: [number[], number[]] = [[], []];
    while (pages.length < ROUNDS) {
      pages.push(await open('Choir', `${MEMBERS} Members`));
      lists.push(await open('See all', `Members (${MEMBERS})`));
      await navigator.pop();
      await navigator.pop();
    }
    return [
      `tap to the page of a group of ${MEMBERS}: ${middleOf(pages).toFixed(0)} ms`,
      `tap to the list of its members: ${middleOf(lists).toFixed(0)} ms`,
    ];
  },
};

/** Taps the button when nothing moves. Returns the milliseconds until the page is there. */
async function open(label: string, expected: string): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, 500));
  const buttons = [...document.querySelectorAll('button')];
  // In the place of a photo there is a letter, which comes before the label.
  const button = buttons.findLast(({ textContent }) => textContent?.endsWith(label));
  if (!button) throw new Error(`There is no "${label}"`);
  return time(async () => {
    button.click();
    do await painted();
    while (!document.body.textContent?.includes(expected));
  });
}

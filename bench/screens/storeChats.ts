/*
 * Fills the database with made-up chats between the user and one other person each. The users come
 * first, the groups take key and name from them, and the sessions are derived from the groups. All
 * three kinds are written in one call, and the groups are returned so that a caller can add to
 * them.
 */
import { newUser, UserDBISAR } from '../../src/chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import { GroupDBISAR, newGroup } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import {
  ChatSessionModelISAR,
  sessionOfGroup,
} from '../../src/vl_common/hub/ChatSessionModelISAR.ts';

const A_MINUTE = 60;

/** Chats with so many people. Everybody has written something, a minute apart. */
export async function storeChats(
  { account, circle }: ChatCoreManager,
  count: number,
  pictureOf = (_: number) => '',
): Promise<GroupDBISAR[]> {
  const me = account.currentPubKey;
  const now = Math.floor(Date.now() / 1000);
  const users = Array.from({ length: count }, (_, i) => ({
    ...newUser(generate64RandomHexChars()),
    name: `Person ${i}`,
    picture: pictureOf(i),
  }));
  // Chat 0 is the newest, and chat 60 is 60 * 60 = 3600 seconds older, so the times fall with the
  // index.
  const groups = users.map(({ pubKey, name }, i) =>
    newGroup({
      privateGroupId: generate64RandomHexChars(),
      name,
      owner: pubKey,
      members: [me, pubKey],
      isMLSGroup: true,
      isDirectMessage: true,
      updateTime: now - i * A_MINUTE,
    }),
  );
  // The spread stands first, so these two values win over what `sessionOfGroup` returns.
  const sessions = groups.map((group, i) => ({
    ...sessionOfGroup(group, me),
    content: `Message ${i}`,
    isWritten: true,
  }));
  await circle.database.write(
    put(UserDBISAR, ...users),
    put(GroupDBISAR, ...groups),
    put(ChatSessionModelISAR, ...sessions),
  );
  // The rows are already written when the account learns the ids of its groups.
  await account.syncMe({ groupsList: groups.map(({ privateGroupId }) => privateGroupId) });
  return groups;
}

import { expect } from 'vitest';
import { extendedTest, reducedTest } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { newGroup } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { getDefaultSession, sessionOfGroup } from './ChatSessionModelISAR.ts';
import { canDeleteForAll, isReadOnly } from './chatKinds.ts';

async function chatsOf(ann: Person, bob: Person) {
  const { account, groups } = ann.core;
  const [me, other] = [account.currentPubKey, bob.signer.publicKey];
  const older = newGroup({ privateGroupId: 'older', members: [me, other, 'cid'] });
  groups.getPrivateGroupNotifier('older').value = older;
  return {
    withKeys: sessionOfGroup(await startGroup(ann, [bob]), me),
    older: sessionOfGroup(older, me),
    private: getDefaultSession(ChatType.private, other, other),
    self: getDefaultSession(ChatType.private, me, me),
  };
}

for (const [name, test, readOnly] of [
  ['opened to other apps', extendedTest, []],
  ['closed to them', reducedTest, ['older', 'private']],
] as const) {
  test(`where circles are ${name}, people write where that reaches somebody`, async ({
    ann,
    bob,
  }) => {
    const chats = Object.entries(await chatsOf(ann, bob));
    const namesOf = (is: typeof isReadOnly) =>
      chats.filter(([, chat]) => is(chat, ann.core)).map(([chat]) => chat);
    expect(namesOf(isReadOnly)).toEqual(readOnly);
    expect(namesOf(canDeleteForAll)).toEqual(['withKeys']);
  });
}

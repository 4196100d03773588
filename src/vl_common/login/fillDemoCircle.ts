import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ChatType, MessageDBISAR, newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { Demo } from '../../chatcore/common/config/Operator.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import { Nip51 } from '../../nostr/codecs/lists/Nip51.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { ChatSessionModelISAR, getDefaultSession } from '../hub/ChatSessionModelISAR.ts';

const CONTACT = 'Sovna Demo';
const PRIVATE_MESSAGE = 4;

/** Stores a contact and a conversation with them. Returns its row in the list of chats. */
export async function fillDemoCircle(
  { account, circle }: ChatCoreManager,
  { accountPicture, contactKey, contactPicture }: Demo,
): Promise<ChatSessionModelISAR> {
  const people = [{ pubkey: contactKey, petName: CONTACT }];
  const friendsList = await Nip51.peoplesToContent({ people }, circle.signer);
  const contact = { name: CONTACT, nickName: CONTACT, picture: contactPicture };
  await account.saveUserToDB(contactKey, contact);
  await account.syncMe({ friendsList, picture: accountPicture });

  const messages = conversation(circle.signer.publicKey, contactKey);
  const session = {
    ...getDefaultSession(ChatType.private, contactKey, contactKey),
    chatName: CONTACT,
    content: 'Welcome! You can try report and block here.',
    isSingleChat: true,
    createTime: Date.now(),
    lastActivityTime: Date.now(),
  };
  await circle.database.write(put(ChatSessionModelISAR, session), put(MessageDBISAR, ...messages));
  return session;
}

function conversation(user: string, contact: string): MessageDBISAR[] {
  const now = currentUnixTimestampSeconds();
  const texts = [
    'Hi! This is the Sovna demo account.',
    'Hello! Thanks for trying Sovna.',
    'You can long-press a message to Report or Block. This helps App Review verify the app.',
  ];
  return texts.map((content, i) =>
    newMessage({
      messageId: `demo_msg_${i + 1}`,
      sender: i === 1 ? user : contact,
      receiver: i === 1 ? contact : user,
      createTime: now - 60 + 30 * i,
      content,
      decryptContent: content,
      kind: PRIVATE_MESSAGE,
      tags: '[]',
      read: true,
      chatType: ChatType.private,
    }),
  );
}

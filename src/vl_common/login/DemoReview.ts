import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ChatType, MessageDBISAR, newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { Demo } from '../../chatcore/common/config/Operator.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import { Nip51 } from '../../nostr/codecs/lists/Nip51.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import { ChatSessionModelISAR, getDefaultSession } from '../hub/ChatSessionModelISAR.ts';
import type { VLChatBinding } from '../hub/VLChatBinding.ts';
import { LoginType } from './account/AccountModel.ts';
import type { LoginManager } from './LoginManager.ts';
import type { LoginManagerObserver } from './LoginManagerObserver.ts';

const CONTACT = 'Sovna Demo';
const PRIVATE_MESSAGE = 4;

/** Gives the demo account somebody to talk to. Nothing happens for any other account. */
export class DemoReview implements LoginManagerObserver {
  constructor(
    private readonly demo: Demo,
    private readonly login: LoginManager,
    private readonly hub: VLChatBinding,
    private readonly cache: VLCacheManager,
  ) {}

  onLoginSuccess(): void {
    if (!this.isDemo || this.login.state.value.account?.circles.length) return;
    this.login.joinCircle(this.demo.relayUrl).catch((error) => {
      console.error('The demo account is in no circle:', error);
    });
  }

  onCircleChange(): void {
    const { core } = this.login.state.value;
    if (core && this.isDemo) core.circle.work.start('Filling the demo circle', this.seed(core));
  }

  private get isDemo(): boolean {
    const { account } = this.login.state.value;
    const isKeyHere = account?.loginType === LoginType.nesc;
    return isKeyHere && account.pubkey === this.demo.accountKey.toLowerCase();
  }

  /** Once in each circle. */
  private async seed({ account, circle }: ChatCoreManager): Promise<void> {
    const done = `demo_review_seed_done_${circle.id}`;
    if (this.cache.getForeverData(done, false)) return;
    const { accountPicture, contactKey, contactPicture } = this.demo;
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
    await circle.database.write(
      put(ChatSessionModelISAR, session),
      put(MessageDBISAR, ...messages),
    );
    await this.cache.saveForeverData(done, true);
    this.hub.tell('didSessionUpdate', session);
  }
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

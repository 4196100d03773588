import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { type Notice, noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import type { HeldMessage } from '../../chatcore/chat/messages/outgoingMessage.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { type ChatSessionModelISAR, isSelfChat } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { type ChatStrategy, ChatStrategyFactory } from './ChatStrategyFactory.ts';

/** Is called when the message is written, and returns what has to reach the disk together with it. */
export type Alongside = () => Write[];

/** Stores messages that have no event yet in one conversation, whether it is open or not. */
export class HeldMessages {
  constructor(
    private readonly session: ChatSessionModelISAR,
    private readonly core: ChatCoreManager,
  ) {}

  /** Those who can read the chat now. Between two people it is always the other one. */
  get readers(): readonly string[] | undefined {
    const { chatId, groupId } = this.session;
    return this.core.groups.groups.get(groupId || chatId)?.value.members;
  }

  /** Returns the time, in seconds, for a message that is written now and held later. */
  nextTime(): Promise<number> {
    return this.strategy.nextTime();
  }

  /** Stores a message whose file is on this device. `UnsentFiles` brings the file to a server, then sends the message. */
  async hold(held: Omit<HeldMessage, 'type'>, alongside?: Alongside): Promise<void> {
    const message = { ...held, type: MessageType.template };
    const isLocal = isSelfChat(this.session, this.core.account.currentPubKey);
    await this.strategy.holdMessage(message, { isLocal, alongside });
  }

  /** Adds a line of the app itself, which only this user sees. */
  async addNotice(notice: Notice, alongside?: Alongside): Promise<void> {
    const content = noticeContent.write(notice);
    const message = { type: MessageType.system, content, createdAt: await this.nextTime() };
    await this.strategy.holdMessage(message, { isLocal: true, alongside });
  }

  private get strategy(): ChatStrategy {
    return ChatStrategyFactory.getStrategy(this.session, this.core);
  }
}

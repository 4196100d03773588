import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLChatBinding } from '../../vl_common/hub/VLChatBinding.ts';
import { oneForEachStay } from '../../vl_common/utils/oneForEachStay.ts';
import { MessageDataController } from './MessageDataController.ts';

/** In milliseconds. Whoever holds a row for longer wants its menu. */
const PATIENCE = 1000;

interface Touched {
  chatId: string;
  messages: MessageDataController;
  /** Resolves when the newest page is there. */
  reading: Promise<void>;
}

/**
 * The newest messages of the chat whose row a finger touches: most of the time a tap follows, and its page begins with
 * them. They follow what comes, like those of an open page, and are given up when nobody opens it.
 */
class TouchedChat {
  private touched: Touched | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly core: ChatCoreManager) {}

  read(session: ChatSessionModelISAR, hub: VLChatBinding): void {
    this.giveUp();
    const messages = new MessageDataController(this.core, hub, session);
    const reading = messages.insertFirstPageMessages();
    this.core.circle.work.start('Reading the messages of a touched chat', reading);
    this.touched = { chatId: session.chatId, messages, reading };
    this.timer = setTimeout(() => this.giveUp(), PATIENCE);
  }

  /** Returns the messages of this chat, if it was touched last. From then on they are the caller's. */
  take(chatId: string): Touched | undefined {
    const { touched } = this;
    if (touched?.chatId !== chatId) return undefined;
    clearTimeout(this.timer);
    this.touched = undefined;
    return touched;
  }

  private giveUp(): void {
    clearTimeout(this.timer);
    this.touched?.messages.dispose();
    this.touched = undefined;
  }
}

export const touchedChatIn = oneForEachStay((core) => new TouchedChat(core));

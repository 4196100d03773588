import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { VLChatBinding } from '../../vl_common/hub/VLChatBinding.ts';

/** The message that the next text answers. */
export class ChatReplyHandler {
  readonly repliedMessage = new ValueNotifier<UIMessage | undefined>(undefined);

  constructor(
    private readonly chatId: string,
    private readonly hub: VLChatBinding,
  ) {}

  /** Sets or clears the answered message. The chat remembers it when it is closed. */
  updateReplyMessage(message: UIMessage | undefined): void {
    if (message === this.repliedMessage.value) return;
    this.repliedMessage.value = message;
    this.hub.sessions
      ?.updateReplyDraft(this.chatId, message?.remoteId ?? '')
      .catch((error) => console.error('The answered message is not remembered:', error));
  }
}

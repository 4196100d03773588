import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { findFirstUnread } from '../../chatcore/chat/messages/findFirstUnread.ts';
import { comparePlaces } from '../../chatcore/chat/messages/messageOrder.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { ChatTypeKey } from '../manager/ChatTypeKey.ts';

/** What has come to a chat while nobody saw it, by the ids of the messages. */
interface Highlights {
  readonly unreadMessageCount: number;
  readonly firstUnreadMessage: string | undefined;
  /** Newest first, like the reactions: messages that name the user, and the user's own that others react to. */
  readonly mentionMessageList: readonly string[];
  readonly reactionMessageList: readonly string[];
}

const nothing: Highlights = {
  unreadMessageCount: 0,
  firstUnreadMessage: undefined,
  mentionMessageList: [],
  reactionMessageList: [],
};

/** Where the reader of a conversation can jump to. Each place is there until it has been on the screen. */
export class ChatHighlightMessageHandler {
  readonly highlights = new ValueNotifier(nothing);
  private onScreen: ReadonlySet<string> = new Set();

  constructor(
    private readonly core: ChatCoreManager,
    private readonly chatTypeKey: ChatTypeKey,
  ) {}

  /** For what the chat's row knows before it forgets it. Adds to what is still to be seen. */
  async initialize(row: ChatSessionModelISAR): Promise<void> {
    const { unreadCount, mentionMessageIds, reactionMessageIds } = row;
    const [first, mentions, reactions] = await Promise.all([
      unreadCount ? findFirstUnread(this.core.circle, this.chatTypeKey, unreadCount) : undefined,
      this.newestFirst(mentionMessageIds),
      this.newestFirst(reactionMessageIds),
    ]);
    const { value: before } = this.highlights;
    // People may open the chat and come back to the app in the same moment.
    const isNew = first && first.messageId !== before.firstUnreadMessage;
    this.highlights.value = {
      unreadMessageCount: before.unreadMessageCount + (isNew ? unreadCount : 0),
      firstUnreadMessage: before.firstUnreadMessage ?? first?.messageId,
      mentionMessageList: [...new Set([...mentions, ...before.mentionMessageList])],
      reactionMessageList: [...new Set([...reactions, ...before.reactionMessageList])],
    };
    this.tryRemoveMessageHighlightState(this.onScreen);
  }

  /** All that can be seen at the moment. */
  readonly sees = (messageIds: ReadonlySet<string>): void => {
    this.onScreen = messageIds;
    this.tryRemoveMessageHighlightState(messageIds);
  };

  /** For messages that were seen, or are gone. */
  tryRemoveMessageHighlightState(messageIds: ReadonlySet<string>): void {
    const { value: now } = this.highlights;
    const { firstUnreadMessage: first, mentionMessageList, reactionMessageList } = now;
    const isLeft = (id: string) => !messageIds.has(id);
    const isFirstLeft = first === undefined || isLeft(first);
    if (isFirstLeft && [...mentionMessageList, ...reactionMessageList].every(isLeft)) return;
    this.highlights.value = {
      unreadMessageCount: isFirstLeft ? now.unreadMessageCount : 0,
      firstUnreadMessage: isFirstLeft ? first : undefined,
      mentionMessageList: mentionMessageList.filter(isLeft),
      reactionMessageList: reactionMessageList.filter(isLeft),
    };
  }

  private async newestFirst(messageIds: readonly string[]): Promise<string[]> {
    const found = await this.core.messages.loadMessageDBFromDBWithMsgIds(messageIds);
    return found.sort((a, b) => comparePlaces(b, a)).map(({ messageId }) => messageId);
  }
}

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { findFirstUnread } from '../../chatcore/chat/messages/findFirstUnread.ts';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { comparePlaces } from '../../chatcore/chat/messages/messageOrder.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { ChatTypeKey } from '../conversation/ChatTypeKey.ts';
import { secondOf } from './LoadedMessages.ts';

/** What has come to a chat while nobody saw it, by the ids of the messages. */
interface Highlights {
  readonly unreadMessageCount: number;
  readonly firstUnreadMessage: string | undefined;
  /** Newest first, like the reactions: messages that name the user, and the user's own that others react to. */
  readonly mentionMessageList: readonly string[];
  readonly reactionMessageList: readonly string[];
  /** The time of the newest message when the reader came to them, in milliseconds: what is later was written since. */
  readonly newestTime: number;
}

const nothing: Highlights = {
  unreadMessageCount: 0,
  firstUnreadMessage: undefined,
  mentionMessageList: [],
  reactionMessageList: [],
  newestTime: 0,
};

/** Knows the missed messages that the reader can jump to. Each is kept until it has been on the screen. */
export class ChatHighlightMessageHandler {
  readonly highlights = new ValueNotifier(nothing);
  private onScreen: ReadonlySet<string> = new Set();

  constructor(
    private readonly core: ChatCoreManager,
    private readonly chatTypeKey: ChatTypeKey,
  ) {}

  /** Adds what the chat's row knows of missed messages, and returns the first. The row forgets it afterwards. */
  async initialize(row: ChatSessionModelISAR): Promise<MessageDBISAR | undefined> {
    const { unreadCount, mentionMessageIds, reactionMessageIds } = row;
    const [first, mentions, reactions] = await Promise.all([
      unreadCount ? findFirstUnread(this.core.circle, this.chatTypeKey, unreadCount) : undefined,
      this.newestFirst(mentionMessageIds),
      this.newestFirst(reactionMessageIds),
    ]);
    const { value: before } = this.highlights;
    const hasMissed = unreadCount + mentions.length + reactions.length > 0;
    // Opening the chat and coming back to the app may both ask for the same messages.
    const isNew = first && first.messageId !== before.firstUnreadMessage;
    this.highlights.value = {
      unreadMessageCount: before.unreadMessageCount + (isNew ? unreadCount : 0),
      firstUnreadMessage: before.firstUnreadMessage ?? first?.messageId,
      mentionMessageList: [...new Set([...mentions, ...before.mentionMessageList])],
      reactionMessageList: [...new Set([...reactions, ...before.reactionMessageList])],
      newestTime: hasMissed ? row.createTime : before.newestTime,
    };
    this.tryRemoveMessageHighlightState(this.onScreen);
    return first;
  }

  /** Adds a message that has come late, above what is on the screen: whoever looks at the chat would not notice it. */
  addLate({ createTime, messageId }: MessageDBISAR, loaded: readonly UIMessage[]): void {
    const oldestSeen = loaded.findLast(({ id }) => this.onScreen.has(id));
    if (!oldestSeen || secondOf(oldestSeen) <= createTime) return;
    const { value: before } = this.highlights;
    this.highlights.value = {
      ...before,
      unreadMessageCount: before.unreadMessageCount + 1,
      firstUnreadMessage: before.firstUnreadMessage ?? messageId,
      newestTime: loaded[0]?.createdAt ?? before.newestTime,
    };
  }

  /** Is told which messages are on the screen now. */
  readonly sees = (messageIds: ReadonlySet<string>): void => {
    this.onScreen = messageIds;
    this.tryRemoveMessageHighlightState(messageIds);
  };

  /** Forgets messages that were seen or deleted. */
  tryRemoveMessageHighlightState(messageIds: ReadonlySet<string>): void {
    const { value: now } = this.highlights;
    const { firstUnreadMessage: first, mentionMessageList, reactionMessageList } = now;
    const isLeft = (id: string) => !messageIds.has(id);
    const isFirstLeft = first === undefined || isLeft(first);
    if (isFirstLeft && [...mentionMessageList, ...reactionMessageList].every(isLeft)) return;
    this.highlights.value = {
      ...now,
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

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { MessageWindow } from '../../chatcore/chat/messages/messageWindow.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type UIMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { mayFetch } from '../../vl_common/files/mayFetch.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../../vl_common/hub/chatKinds.ts';
import type { VLChatBinding } from '../../vl_common/hub/VLChatBinding.ts';
import type { VLChatObserver } from '../../vl_common/hub/VLChatObserver.ts';
import type { ImageEntry } from '../../vl_common/page/CommonImageGallery.tsx';
import { type ChatTypeKey, isInChat, keyOfSession } from '../conversation/ChatTypeKey.ts';
import { contentOf } from '../message/contentOf.ts';
import { pictureIn, sourceOf } from '../message/pictureMessage.ts';
import { toChatUIMessage } from '../message/toChatUIMessage.ts';
import { Expirations } from './Expirations.ts';
import {
  indexOf,
  join,
  type LoadedMessages,
  secondOf,
  withMessage,
  withoutMessage,
  withoutOldest,
  withUpdate,
} from './LoadedMessages.ts';

type Messages = readonly UIMessage[];
type Change = (messages: Messages) => Messages;

const PAGE = 15;
const OLDER_THAN_ANCHOR = 10;
const MOST_AT_ONCE = 50;
/** Cards are among them, and can be so long that those of a whole chat fill a phone's memory. */
const PICTURES_AT_ONCE = 100;

/**
 * The messages of an open conversation, as the screen shows them. Pages and news come one after the other, in the order
 * in which they were asked for or told; only what the user writes is there at once.
 */
export class MessageDataController implements VLChatObserver {
  readonly loaded = new ValueNotifier<LoadedMessages>({
    messages: [],
    hasMoreOldMessage: true,
    hasMoreNewMessage: false,
  });
  /** Whether the user has ever written here. */
  readonly hasWritten = new ValueNotifier(false);
  /** Whether the reader is too far up to see what comes now. */
  readonly isReaderAway = new ValueNotifier(false);
  private readonly expirations = new Expirations(() => this.letExpire());
  private readonly leaveHub: () => void;
  private readonly inTurn = oneAfterTheOther();
  private news: Promise<Change>[] = [];
  private hasLookedForOwn = false;
  private readonly chatTypeKey: ChatTypeKey;
  /** For a long history, of which only the newest part is here: see `chatKinds`. */
  private readonly loadSince: ((since: number) => Promise<boolean>) | undefined;

  constructor(
    private readonly core: ChatCoreManager,
    hub: VLChatBinding,
    session: ChatSessionModelISAR,
  ) {
    this.chatTypeKey = keyOfSession(session);
    const { loadSince } = kindOf(session);
    this.loadSince = loadSince && ((since) => loadSince(session.chatId, since, core));
    this.leaveHub = hub.addObserver(this);
  }

  dispose(): void {
    this.leaveHub();
    this.expirations.dispose();
  }

  /** Whether nobody has written here: there are only lines of the app itself. */
  get isEmpty(): boolean {
    const { hasMoreOldMessage, messages } = this.loaded.value;
    return !hasMoreOldMessage && messages.every(({ type }) => type === 'system');
  }

  readonly isInCurrentSession = (message: MessageDBISAR): boolean =>
    isInChat(this.chatTypeKey, message, this.core.account.currentPubKey);

  /** The photos of the conversation, newest first. Those that wait for a tap in their bubble are left out. */
  async loadPictures(): Promise<ImageEntry[]> {
    const messageTypes = [MessageType.image, MessageType.encryptedImage, MessageType.template];
    const pictures: ImageEntry[] = [];
    let page: MessageDBISAR[];
    let until: number | undefined;
    do {
      const window = { ...this.chatTypeKey, messageTypes, until, limit: PICTURES_AT_ONCE };
      page = await this.core.messages.loadMessagesFromDB(window);
      pictures.push(...page.flatMap((message) => this.pictureOf(message)));
      until = page.at(-1)?.createTime;
    } while (page.length >= PICTURES_AT_ONCE);
    return pictures;
  }

  private pictureOf(message: MessageDBISAR): ImageEntry[] {
    const picture = pictureIn(contentOf(message));
    const { sender, messageId: id } = message;
    const file = { url: picture?.url ?? '', sender, hasWritten: this.hasWritten.value };
    return picture && mayFetch(file, this.core) ? [{ id, ...sourceOf(picture) }] : [];
  }

  /** Loads the next page in one direction. */
  loadMoreMessage({ isLoadOlderData = true } = {}): Promise<void> {
    return this.inTurn(async () => {
      const { messages } = this.loaded.value;
      const end = messages.at(isLoadOlderData ? -1 : 0);
      if (!end) return;
      const bound = secondOf(end);
      if (isLoadOlderData) {
        const { page, hasMore } = await this.loadOlder(bound);
        this.publish((now) => join(now, page, now), { hasMoreOldMessage: hasMore });
      } else {
        const page = await this.load({ since: bound });
        page.reverse();
        const hasMoreNewMessage = page.length >= PAGE;
        this.publish((now) => join(page, now, now), { hasMoreNewMessage });
        this.forgetOldest();
      }
    });
  }

  /** Loads the newest page in the place of what is there. */
  insertFirstPageMessages(): Promise<void> {
    return this.inTurn(async () => {
      const page = await this.load({});
      const hasMoreOldMessage = page.length >= PAGE || this.loadSince !== undefined;
      const flags = { hasMoreOldMessage, hasMoreNewMessage: false };
      const [oldest] = page.slice(-1);
      // A message that waits for the relay may be older, with others in between.
      const isNew = (one: UIMessage) => !oldest || secondOf(one) >= secondOf(oldest);
      this.publish((now) => join(now.filter(isOnItsWay).filter(isNew), page, now), flags);
      this.lookForOwn();
    });
  }

  /** Loads the messages around this one in the place of the others. Does nothing when it is not stored. */
  replaceWithNearbyMessage(messageId: string): Promise<void> {
    return this.inTurn(async () => {
      const anchor = await this.core.messages.loadMessageDBFromDB(messageId);
      if (!anchor || !this.isInCurrentSession(anchor)) return;
      const { createTime } = anchor;
      const [older, newer] = await Promise.all([
        this.load({ until: createTime + 1, limit: OLDER_THAN_ANCHOR }),
        this.load({ since: createTime }),
      ]);
      const hasMoreOldMessage = older.length >= OLDER_THAN_ANCHOR;
      const hasMoreNewMessage = newer.length >= PAGE;
      newer.reverse();
      this.publish((now) => join(newer, older, now), { hasMoreOldMessage, hasMoreNewMessage });
      this.lookForOwn();
    });
  }

  /** While the reader is further up, no loaded message is forgotten. */
  readerMoved(isAway: boolean): void {
    this.isReaderAway.value = isAway;
    if (!isAway) this.forgetOldest();
  }

  /** Finds a loaded message by either of its ids. */
  getMessage(id: string): UIMessage | undefined {
    const { messages } = this.loaded.value;
    return messages[indexOf(messages, id)];
  }

  async getLocalMessageWithId(messageId: string): Promise<UIMessage | undefined> {
    const message = await this.core.messages.loadMessageDBFromDB(messageId);
    return message && toChatUIMessage(message, this.core);
  }

  /** Shows a message that is being written here. */
  addMessage(message: UIMessage): void {
    this.publish((messages) => withMessage(messages, message));
  }

  updateMessage(id: string, changes: Partial<Omit<UIMessage, 'type'>>): void {
    const message = this.getMessage(id);
    if (message)
      this.publish((messages) => withUpdate(messages, { ...message, ...changes } as UIMessage, id));
  }

  removeMessage(id: string): void {
    this.publish((messages) => withoutMessage(messages, id));
  }

  didReceiveMessageCallback(message: MessageDBISAR): void {
    if (!this.isInCurrentSession(message)) return;
    this.follow(message, (messages, shown) => {
      // A note to oneself is there already, and has nowhere to go.
      if (shown.status === UIMessageStatus.sent) messages = withUpdate(messages, shown, shown.id);
      return this.isWithinReach(shown) ? withMessage(messages, shown) : messages;
    });
  }

  didChatMessageUpdateCallBack(message: MessageDBISAR, replacedId: string): void {
    if (!this.isInCurrentSession(message)) return;
    this.follow(message, (messages, shown) => withUpdate(messages, shown, replacedId));
  }

  didMessageActionsCallBack(message: MessageDBISAR): void {
    this.didChatMessageUpdateCallBack(message, message.messageId);
  }

  didMessageDeleteCallBack(deleted: MessageDBISAR[]): void {
    const ids = deleted.filter(this.isInCurrentSession).map(({ messageId }) => messageId);
    if (ids.length) this.queue(Promise.resolve((messages) => ids.reduce(withoutMessage, messages)));
  }

  /** Looks through the whole chat, once, and only if the first messages don't tell: they would wait for it. */
  private lookForOwn(): void {
    if (this.hasWritten.value || this.hasLookedForOwn) return;
    this.hasLookedForOwn = true;
    this.core.circle.work.start('Looking for a message of the user', this.findOwn());
  }

  private async findOwn(): Promise<void> {
    const { account, circle } = this.core;
    const key = this.chatTypeKey;
    // With a plus the database doesn't go through all that the user has written in other groups.
    const [place, id] =
      'groupId' in key
        ? ['groupId = ? AND +sender = ?', key.groupId]
        : ['receiver = ? AND sender = ?', key.receiver];
    const isWritten = `WHERE ${place} AND type <> '${MessageType.system}' LIMIT 1`;
    const own = await circle.database.find(MessageDBISAR, isWritten, [id, account.currentPubKey]);
    if (own.length) this.hasWritten.value = true;
  }

  private follow(
    message: MessageDBISAR,
    change: (messages: Messages, shown: UIMessage) => Messages,
  ): void {
    const following = async (): Promise<Change> => {
      const shown = await toChatUIMessage(message, this.core);
      return (messages) => change(messages, shown);
    };
    this.queue(
      following().catch((error) => {
        reportUnlessClosed(error);
        return (messages) => messages;
      }),
    );
  }

  /** Shows changes that come together at once, at most `MOST_AT_ONCE` of them: with more the screen would stand still. */
  private queue(change: Promise<Change>): void {
    if (this.news.push(change) > 1) return;
    const showing = this.inTurn(async () => {
      while (this.news.length) {
        const changes = await Promise.all(this.news.splice(0, MOST_AT_ONCE));
        const changeAll: Change = (messages) =>
          changes.reduce((now, change) => change(now), messages);
        this.publish(changeAll);
        if (!this.isReaderAway.value) this.forgetOldest();
        if (this.news.length) await nextTask();
      }
    });
    showing.catch(reportUnlessClosed);
  }

  /**
   * Returns whether a message belongs among the loaded ones. If not, others in between are missing, and it comes with its
   * page.
   */
  private isWithinReach(message: UIMessage): boolean {
    const { messages, hasMoreNewMessage, hasMoreOldMessage } = this.loaded.value;
    const [newest, oldest] = [messages[0], messages.at(-1)];
    if (hasMoreNewMessage && newest && secondOf(message) > secondOf(newest)) return false;
    return !(hasMoreOldMessage && oldest && secondOf(message) < secondOf(oldest));
  }

  private async loadOlder(until: number): Promise<{ page: UIMessage[]; hasMore: boolean }> {
    const page = await this.load({ until });
    const [oldest] = page.slice(PAGE - 1);
    const mayHaveMore = await this.loadSince?.(oldest ? secondOf(oldest) : 0);
    if (!mayHaveMore) return { page, hasMore: page.length >= PAGE };
    return { page: await this.load({ until }), hasMore: true };
  }

  private async load(window: MessageWindow): Promise<UIMessage[]> {
    const stored = await this.core.messages.loadMessagesFromDB({
      limit: PAGE,
      ...this.chatTypeKey,
      ...window,
    });
    return Promise.all(stored.map((message) => toChatUIMessage(message, this.core)));
  }

  /** Removes expired messages. After a phone has slept these may be all that are loaded. */
  private letExpire(): void {
    this.publish((messages) => [...messages]);
    const { messages, hasMoreOldMessage } = this.loaded.value;
    if (!messages.length && hasMoreOldMessage)
      this.insertFirstPageMessages().catch(reportUnlessClosed);
  }

  private forgetOldest(): void {
    this.loaded.value = withoutOldest(this.loaded.value);
  }

  private publish(change: Change, flags: Partial<LoadedMessages> = {}): void {
    const before = this.loaded.value;
    const messages = change(before.messages);
    if (messages === before.messages && !Object.keys(flags).length) return;
    const shown = this.expirations.follow(messages);
    if (!this.hasWritten.value && messages.some(isOwn)) this.hasWritten.value = true;
    this.loaded.value = { ...before, ...flags, messages: shown };
  }
}

function isOwn({ isMe, type }: UIMessage): boolean {
  return isMe && type !== 'system';
}

/** Returns whether a message is still being sent. It may not be stored yet. */
function isOnItsWay({ isMe, status }: UIMessage): boolean {
  return isMe && (status === undefined || status === UIMessageStatus.sending);
}

function reportUnlessClosed(error: unknown): void {
  if (nameOfError(error) !== 'ClosedError') console.error('A message cannot be shown:', error);
}

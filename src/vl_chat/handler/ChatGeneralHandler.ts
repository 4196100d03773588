import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { isOfTwo, type MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { markAsRead } from '../../chatcore/chat/messages/markAsRead.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { ChatState } from '../../vl_chat_ui/chat/Chat.tsx';
import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import type { OpenChatOptions, SharedContent } from '../../vl_common/FeatureModules.ts';
import {
  type ChatSessionModelISAR,
  isSelfChat,
  sessionOfGroup,
} from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import { isNews } from '../../vl_common/hub/isNews.ts';
import type { OpenChat } from '../../vl_common/hub/VLChatBinding.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { oneForEachStay } from '../../vl_common/utils/oneForEachStay.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { keyOfSession } from '../conversation/ChatTypeKey.ts';
import { otherUserIn } from '../conversation/otherUserIn.ts';
import { toUser } from '../message/toChatUIMessage.ts';
import { ChatDraft } from './ChatDraft.ts';
import { ChatGestureHandler } from './ChatGestureHandler.ts';
import { ChatHighlightMessageHandler } from './ChatHighlightMessageHandler.ts';
import { ChatInputMoreHandler } from './ChatInputMoreHandler.ts';
import { ChatMediaSender } from './ChatMediaSender.ts';
import { ChatMentionHandler } from './ChatMentionHandler.ts';
import { ChatMenuHandler } from './ChatMenuHandler.ts';
import { ChatMessageSender } from './ChatMessageSender.ts';
import type { ChatParts } from './ChatParts.ts';
import { ChatReplyHandler } from './ChatReplyHandler.ts';
import { ChatVoiceHandler } from './ChatVoiceHandler.ts';
import { HeldMessages } from './HeldMessages.ts';
import { MessageDataController } from './MessageDataController.ts';
import { touchedChatIn } from './TouchedChat.ts';

interface WantedChat {
  app: VLApp;
  core: ChatCoreManager;
  session: ChatSessionModelISAR;
  /** The message at which the conversation opens, instead of the newest one. */
  anchorMsgId?: string | undefined;
}

/**
 * Holds what the page of a conversation shows, and does what people ask for there. It lives until the page is closed and
 * all texts and voices are stored.
 */
export class ChatGeneralHandler implements ChatParts, OpenChat {
  readonly app: VLApp;
  readonly core: ChatCoreManager;
  readonly session: ChatSessionModelISAR;
  anchorMsgId: string | undefined;
  readonly author: UIUser;
  readonly isSelfChat: boolean;
  readonly dataController: MessageDataController;
  readonly replyHandler: ChatReplyHandler;
  readonly inputController = new ValueNotifier('');
  readonly mentionHandler: ChatMentionHandler;
  readonly highlightMessageHandler: ChatHighlightMessageHandler;
  readonly sender: ChatMessageSender;
  readonly held: HeldMessages;
  readonly gestures: ChatGestureHandler;
  readonly menu: ChatMenuHandler;
  readonly inputMore: ChatInputMoreHandler;
  readonly voice: ChatVoiceHandler;
  /** Is there while the page is drawn. */
  chatState: ChatState | null = null;
  /** Resolves when the messages are loaded with which the page begins. A touch on the chat's row may have asked for them. */
  firstMessages: Promise<void> | undefined;
  /** The page opens with the cursor in the field. */
  isForWriting = false;

  private readonly draft: ChatDraft;
  private readonly stopObserving: () => void;
  private stopLooking: () => void;
  private isClosed = false;

  /** A signer may need a minute. Whoever comes back sooner finds everything as it was left. */
  static open(wanted: WantedChat): ChatGeneralHandler {
    const { anchorMsgId, core, session } = wanted;
    for (const chat of closedChatsOf(core))
      if (chat.session.chatId === session.chatId) return chat.reopen(anchorMsgId);
    return new ChatGeneralHandler(wanted);
  }

  private constructor({ app, core, session, anchorMsgId }: WantedChat) {
    this.app = app;
    this.core = core;
    this.session = session;
    this.anchorMsgId = anchorMsgId;
    const chatTypeKey = keyOfSession(session);
    const { hub } = app.client;
    const me = core.account.currentPubKey;
    this.author = toUser(me, core);
    this.isSelfChat = isSelfChat(session, me);
    const touched = touchedChatIn(core).take(session.chatId);
    this.dataController = touched?.messages ?? new MessageDataController(core, hub, session);
    this.firstMessages = touched?.reading;
    this.replyHandler = new ChatReplyHandler(session.chatId, hub);
    this.highlightMessageHandler = new ChatHighlightMessageHandler(core, chatTypeKey);
    this.sender = new ChatMessageSender(this);
    this.held = new HeldMessages(session, core);
    this.gestures = new ChatGestureHandler(this, () => this.chatState);
    this.menu = new ChatMenuHandler(this);
    this.inputMore = new ChatInputMoreHandler(this, this.scrollToNewestMessage);
    this.voice = new ChatVoiceHandler(this, this.scrollToNewestMessage);
    this.voice.recorder.unstored.subscribe(() => this.endWhenSent());
    this.mentionHandler = new ChatMentionHandler(
      core,
      'groupId' in chatTypeKey && core.circle.hasRelay ? chatTypeKey.groupId : undefined,
      this.inputController,
      () => this.chatState?.inputField,
    );
    this.draft = new ChatDraft(this, this.mentionHandler, this.inputController);
    this.stopLooking = hub.openChat(this);
    this.stopObserving = hub.addObserver({
      deleteSessionCallback: (chatIds) => {
        if (!this.isClosed && chatIds.includes(session.chatId)) void app.navigator.popToRoot();
      },
      didReceiveMessageCallback: (message) => {
        if (isNews(message, me) && hub.isMessageInOpenChat(message))
          this.highlightMessageHandler.addLate(message, this.dataController.loaded.value.messages);
      },
      didMessageDeleteCallBack: (deleted) => {
        const ids = new Set(deleted.map(({ messageId }) => messageId));
        this.highlightMessageHandler.tryRemoveMessageHighlightState(ids);
        const answered = this.replyHandler.repliedMessage.value?.remoteId;
        if (answered && ids.has(answered)) this.replyHandler.updateReplyMessage(undefined);
      },
    });
  }

  /** The other one of two people. `undefined` once a third person has joined them. */
  get otherUser(): string | undefined {
    return otherUserIn(this.session, this.core);
  }

  /** Whether people can answer a message here, and name members. */
  get canAnswer(): boolean {
    return this.core.circle.hasRelay && !isReadOnly(this.session, this.core);
  }

  /** Loads the first messages, restores the drafts, and sends what another app has handed over for this chat. */
  async initializeMessage({ shared, onStored }: OpenChatOptions = {}): Promise<void> {
    const { core, dataController, session } = this;
    const isBack = this.draft.isUnderWay;
    this.firstMessages = this.loadFirstMessages(this.firstMessages);
    await Promise.all([
      this.firstMessages,
      isBack ? undefined : this.draft.restore(),
      this.voice.restoreDraft(), // before people can record another one, which would take its place
    ]);
    if (shared)
      core.circle.work.start('Sending what was shared', this.sendShared(shared).then(onStored));
    await this.markAsSeen();
    const { replyMessageId } = session;
    if (replyMessageId && !isBack)
      this.replyHandler.updateReplyMessage(
        await dataController.getLocalMessageWithId(replyMessageId),
      );
  }

  private async loadFirstMessages(newest?: Promise<void>): Promise<void> {
    const { anchorMsgId, core, dataController, session } = this;
    if (isOfTwo(session.chatType)) await core.mesh?.openChat(session.chatId);
    if (anchorMsgId) await dataController.replaceWithNearbyMessage(anchorMsgId);
    // Other messages may be loaded already: those that have come since the page opened.
    if (!anchorMsgId || !dataController.getMessage(anchorMsgId))
      await (newest ?? dataController.insertFirstPageMessages());
  }

  /** Returns whether the text is on its way. */
  readonly sendText = async (typed: string): Promise<boolean> => {
    try {
      return await this.draft.send(typed, (text, alongside) =>
        this.sender.sendTextMessage(text, alongside),
      );
    } finally {
      this.endWhenSent();
    }
  };

  /** Sends what another app has handed over. A text that cannot be sent goes into the field, after what is there. */
  private async sendShared({ films, photos, text }: SharedContent): Promise<void> {
    const explain = (error: unknown) => this.showFailure(error);
    const storing = [new ChatMediaSender(this).sendPhotos(photos).catch(explain)];
    if (films.length) {
      const { ChatFilmSender } = await import('./ChatFilmSender.ts');
      const files = films.map(({ file }) => file);
      storing.push(new ChatFilmSender(this).sendFilms(files).catch(explain));
    }
    if (text && !(await this.sendText(text))) this.draft.append(text);
    await Promise.all(storing);
  }

  /** Does nothing when the message is not stored. */
  readonly scrollToMessage = async (messageId: string): Promise<void> => {
    const { dataController } = this;
    if (!dataController.getMessage(messageId)) {
      await dataController.replaceWithNearbyMessage(messageId);
      await nextTask(); // until they are drawn
    }
    if (dataController.getMessage(messageId)) this.chatState?.scrollToMessage(messageId);
  };

  /** Scrolls to a missed message. Its button disappears once it was on the screen, or when it does not exist any more. */
  readonly jumpToHighlight = async (messageId: string): Promise<void> => {
    await this.scrollToMessage(messageId);
    if (!this.dataController.getMessage(messageId))
      this.highlightMessageHandler.tryRemoveMessageHighlightState(new Set([messageId]));
  };

  readonly scrollToNewestMessage = async (): Promise<void> => {
    if (this.dataController.loaded.value.hasMoreNewMessage) {
      await this.dataController.insertFirstPageMessages();
      await nextTask();
    }
    this.chatState?.scrollToNewestMessage();
  };

  isNewHere(message: MessageDBISAR): boolean {
    const { groups } = this.core;
    const group = groups.groups.get(message.groupId)?.value;
    const isMissed = group !== undefined && !groups.hasCaughtUp(group);
    return !isMissed && this.dataController.isInCurrentSession(message);
  }

  seenAgain(): void {
    this.core.circle.work.start('Marking a chat as seen', this.markAsSeen());
  }

  /** Accepts the invitation. */
  async joinGroup(groupId: string): Promise<void> {
    const { account, groups } = this.core;
    const join = () => groups.joinGroup(groupId, `${account.me.name} join the group`);
    if (await this.succeeds(join)) this.app.client.hub.tell('didGroupsUpdatedCallBack');
  }

  /** Begins the next chat with the other one, who has a new device, and goes on there. */
  async startAnew(): Promise<void> {
    const { app, core, otherUser = '' } = this;
    const { ChatStarter } = await import('../newChat/ChatStarter.ts');
    const user = core.account.getUserNotifier(otherUser).value;
    const next = await new ChatStarter(app, core).findOrCreate(user);
    if (next) await this.goOnIn(next);
  }

  /** Opens the chat in which the two go on. */
  async goOnInNewer(groupId: string): Promise<void> {
    const { groups } = this.core;
    const newer = groups.chatsOfTwo.findNewer(groups.getPrivateGroupNotifier(groupId).value);
    if (newer) await this.goOnIn(newer);
  }

  /** Opens a chat that has taken the place of this one, and takes the draft along. */
  private async goOnIn(newer: GroupDBISAR): Promise<void> {
    const { app, core, inputController, mentionHandler } = this;
    const { hub } = app.client;
    const row = await hub.sessions?.getSessionModel(newer.privateGroupId);
    const session = row ?? sessionOfGroup(newer, core.account.currentPubKey);
    const draft = [session.draft, mentionHandler.encoded].filter(Boolean).join('\n');
    await hub.sessions?.updateDraft(session.chatId, draft);
    inputController.value = '';
    const options = { isPushWithReplace: true, isForWriting: draft !== '' };
    await app.modules.module('vl_chat')?.ChatMessagePage({ ...session, draft }, options);
  }

  async unblockOtherUser(): Promise<void> {
    const { blockList } = this.core.account;
    await this.succeeds(() => blockList.removeBlockList([this.otherUser ?? '']));
  }

  showFailure(error: unknown): void {
    const { localized, overlays } = this.app;
    CommonToast.show(overlays, explainFailure(error, localized.text));
  }

  dispose(): void {
    this.isClosed = true;
    this.seenAgain(); // what was missed may still be on its way
    this.stopLooking();
    this.voice.recorder.interrupt();
    closedChatsOf(this.core).add(this);
    this.draft.close();
    this.endWhenSent();
  }

  private reopen(anchorMsgId?: string): this {
    const { hub } = this.app.client;
    this.isClosed = false;
    this.draft.reopen();
    this.anchorMsgId = anchorMsgId;
    this.firstMessages = undefined;
    closedChatsOf(this.core).delete(this);
    this.stopLooking = hub.openChat(this);
    this.dataController.readerMoved(false);
    return this;
  }

  private endWhenSent(): void {
    if (!this.isClosed || this.draft.isUnderWay || this.voice.isUnderWay) return;
    closedChatsOf(this.core).delete(this);
    this.stopObserving();
    this.dataController.dispose();
  }

  /** Returns whether it succeeds. If not, people read why. */
  private async succeeds(act: () => Promise<OKEvent>): Promise<boolean> {
    try {
      expectSuccess(await VLLoading.during(this.app.overlays, act));
      return true;
    } catch (error) {
      this.showFailure(error);
      return false;
    }
  }

  private async markAsSeen(): Promise<void> {
    const { hub } = this.app.client;
    const { sessions } = hub;
    const { chatId, isMentioned } = this.session;
    const row = await sessions?.getSessionModel(chatId);
    const firstUnread = row && (await this.highlightMessageHandler.initialize(row));
    hub.tell('removeReactionMessageCallback', chatId);
    hub.tell('removeMentionMessageCallback', chatId);
    await sessions?.clearUnreadCount(chatId);
    if (firstUnread) await markAsRead(this.core.circle, firstUnread);
    if (isMentioned) await sessions?.updateMentionStatus(chatId, false);
  }
}

/** Returns a circle's conversations that have no page any more, but still send something. Opened again, they go on. */
const closedChatsOf = oneForEachStay(() => new Set<ChatGeneralHandler>());

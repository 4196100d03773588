import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { callContent } from '../../chatcore/chat/calls/CallMessage.ts';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { LocalNotice, LocalPushKit } from '../../platform/LocalPushKit.ts';
import { isHidden, whenSeenAgain } from '../../platform/whenHidden.ts';
import { type ChatSessionModelISAR, chatIdOf } from '../hub/ChatSessionModelISAR.ts';
import { ChatSessionUtils } from '../hub/ChatSessionUtils.ts';
import { kindOf } from '../hub/chatKinds.ts';
import { isNews } from '../hub/isNews.ts';
import type { VLChatObserver } from '../hub/VLChatObserver.ts';
import { shorten } from '../utils/shorten.ts';
import type { VLApp } from '../VLApp.ts';
import { describeSession } from '../widgets/describeSession.ts';
import type { KnUserPushNotificationManager } from './KnUserPushNotificationManager.ts';

/** In milliseconds, after the last message of a chat. */
const DEBOUNCE = 1000;
const LONGEST_NAME = 60;

/** Used instead of a chat's id for the notice of a call. */
export const CALL_THREAD = 'call';

/** Messages of one chat that came in quick succession. */
interface Burst {
  readonly messages: Map<string, MessageDBISAR>;
  /** Until the notice is shown. */
  timer?: ReturnType<typeof setTimeout>;
}

type PushApp = Pick<VLApp, 'client' | 'localized'>;

/** Shows notices of new messages while the app is hidden: one for each chat. */
export class KnPushIntegration implements VLChatObserver {
  /** By the chat's id: messages that wait for their notice, and those whose notice is shown. */
  private readonly bursts = new Map<string, Burst>();
  private core: ChatCoreManager | undefined;

  constructor(
    private readonly app: PushApp,
    private readonly kit: LocalPushKit,
    private readonly settings: Pick<KnUserPushNotificationManager, 'allowReceiveNotification'>,
  ) {
    const { hub, login } = app.client;
    this.core = login.state.value.core;
    hub.addObserver(this);
    login.state.subscribe(() => {
      if (login.state.value.core === this.core) return;
      if (this.core) this.forgetAll();
      this.core = login.state.value.core;
    });
    whenSeenAgain(() => this.cancelAll());
    if (!isHidden()) this.cancelAll(); // notices of an earlier page
  }

  didReceiveMessageCallback(message: MessageDBISAR): void {
    const { core } = this;
    const me = core?.account.currentPubKey ?? '';
    if (!core || !isHidden() || !isNews(message, me)) return;
    const chatId = chatIdOf(message, me);
    const last = this.bursts.get(chatId);
    const burst: Burst = last?.timer ? last : { messages: new Map() };
    burst.messages.set(message.messageId, message);
    this.bursts.set(chatId, burst);
    this.showSoon(chatId, burst);
  }

  didMessageDeleteCallBack(messages: MessageDBISAR[]): void {
    for (const { messageId } of messages) {
      for (const [chatId, burst] of this.bursts) {
        if (!burst.messages.delete(messageId)) continue;
        if (!burst.messages.size) this.forget(chatId);
        // The notice waits again, since the chat's row may still have the deleted text.
        else if (burst.timer) this.showSoon(chatId, burst);
      }
    }
  }

  deleteSessionCallback(chatIds: string[]): void {
    for (const chatId of chatIds) this.forget(chatId);
  }

  /** Shows a notice at once, also for muted chats: a call cannot wait. */
  async showNow(notice: LocalNotice): Promise<void> {
    if (!isHidden() || !this.settings.allowReceiveNotification) return;
    await this.kit.showInstant({ ...notice, title: shorten(notice.title, LONGEST_NAME) });
  }

  cancel(thread: string): Promise<void> {
    return this.kit.cancel(thread);
  }

  private showSoon(chatId: string, burst: Burst): void {
    clearTimeout(burst.timer);
    burst.timer = setTimeout(() => {
      burst.timer = undefined;
      this.show(chatId, burst).catch(console.error);
    }, DEBOUNCE);
  }

  private async show(chatId: string, burst: Burst): Promise<void> {
    const { core } = this;
    const row = await this.app.client.hub.sessions?.getSessionModel(chatId);
    const isCurrent = () => isHidden() && this.bursts.get(chatId) === burst;
    if (!core || !row?.unreadCount || !isCurrent()) return;
    const { mute } = kindOf(row).muterOf(row, core).value;
    if (mute || !this.settings.allowReceiveNotification) return;
    const texts = this.compose(row, [...burst.messages.values()], core);
    await this.kit.showInstant({ thread: chatId, ...texts });
    if (!isCurrent()) await this.kit.cancel(chatId);
  }

  private compose(row: ChatSessionModelISAR, news: MessageDBISAR[], core: ChatCoreManager) {
    const { text } = this.app.localized;
    const [message] = news;
    if (news.length > 1)
      return {
        title: text('vl_common.new_message'),
        body: text('vl_common.new_messages_content', { count: String(news.length) }),
      };
    const name = ChatSessionUtils.nameOf(kindOf(row).entityOf(row, core).value);
    const missed = message && missedCall(message);
    // A message that comes late stands above what the user has written since, and the row shows that.
    const isOwn = row.contentSender === core.account.currentPubKey;
    const isBehind = isOwn && row.contentType !== MessageType.system;
    const shown = isBehind ? '' : describeSession(row, text, core.account);
    const body = missed ? text(missed) : shown;
    return {
      title: shorten(name, LONGEST_NAME),
      body: body || text('vl_common.new_message_content'),
    };
  }

  private forget(chatId: string): void {
    const burst = this.bursts.get(chatId);
    if (!burst) return;
    clearTimeout(burst.timer);
    this.bursts.delete(chatId);
    this.kit.cancel(chatId).catch(console.error);
  }

  private forgetAll(): void {
    for (const { timer } of this.bursts.values()) clearTimeout(timer);
    this.bursts.clear();
    this.cancelAll();
  }

  private cancelAll(): void {
    this.kit.cancelAll().catch(console.error);
  }
}

/** Returns the name of the text about a call: an unread one was missed. */
function missedCall({ decryptContent, type }: MessageDBISAR): string | undefined {
  if (type !== MessageType.call) return undefined;
  const isVideo = callContent.read(decryptContent)?.media === 'video';
  return isVideo ? 'vl_common.missed_video_call' : 'vl_common.missed_voice_call';
}

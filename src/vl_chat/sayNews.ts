import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { type MessageDBISAR, MessageStatus } from '../chatcore/chat/messages/MessageDBISAR.ts';
import { MessageType } from '../chatcore/chat/messages/MessageType.ts';
import { ConnectStatus } from '../chatcore/common/network/ConnectStatus.ts';
import { isHidden } from '../platform/whenHidden.ts';
import { beginningOf } from '../vl_chat_ui/message/beginningOf.ts';
import { sessionOfMessage } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../vl_common/hub/chatKinds.ts';
import { isNews } from '../vl_common/hub/isNews.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { nameMentions } from '../vl_common/utils/nameMentions.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { describeNotice } from '../vl_common/widgets/describeNotice.ts';
import { sessionMessageText } from './message/messagePreviewText.ts';
import styles from './sayNews.module.css';

/** In milliseconds, after the last message. */
const DEBOUNCE = 1000;
/** Of more messages at once people hear only how many they are. */
const MOST_WHOLE = 3;
/** In milliseconds. Afterwards it would only be read a second time, at the end of each page. */
const KEPT = 10_000;

type App = Pick<VLApp, 'client' | 'localized'>;

/**
 * Has a screen reader say what comes while the app is on the screen, what could not be sent, and that the connection is
 * lost: what people write then waits. At other times the device shows notices.
 */
export function sayNews(app: App): void {
  const { hub, login } = app.client;
  const log = document.body.appendChild(document.createElement('div'));
  log.role = 'log';
  log.className = styles.log ?? '';
  let news: (() => string)[] = [];
  /** The names of texts. */
  const troubles = new Set<string>();
  /** Each attempt to connect again may fail, too. */
  let isLossSaid = false;
  let timer = 0;

  function say() {
    const { text } = app.localized;
    const count = String(news.length);
    const isMuch = news.length > MOST_WHOLE;
    const lines = isMuch
      ? [text('vl_common.new_messages_content', { count })]
      : news.map((describe) => describe());
    for (const trouble of troubles) lines.push(text(trouble));
    news = [];
    troubles.clear();
    log.replaceChildren(...lines.map(heardOnly));
    timer = window.setTimeout(() => log.replaceChildren(), KEPT);
  }

  function saySoon() {
    clearTimeout(timer);
    timer = window.setTimeout(say, DEBOUNCE);
  }

  hub.addObserver({
    didReceiveMessageCallback(message) {
      const { core } = login.state.value;
      if (!core || isHidden() || !isForUser(message, app, core)) return;
      news.push(() => describe(message, app, core));
      saySoon();
    },
    didChatMessageUpdateCallBack({ sender, status }) {
      const isOwn = sender === login.state.value.core?.account.currentPubKey;
      if (!isOwn || status !== MessageStatus.failed || isHidden()) return;
      troubles.add('vl_home.not_sent');
      saySoon();
    },
  });
  hub.circleRelayStatus.subscribe(() => {
    const { value: status } = hub.circleRelayStatus;
    if (status === ConnectStatus.open) isLossSaid = false;
    if (status !== ConnectStatus.closed || isLossSaid || isHidden()) return;
    isLossSaid = true;
    troubles.add('vl_home.circle_status_disconnected');
    saySoon();
  });
}

/** In the open chat all that others do is news, and in the others what makes them unread, unless they are muted. */
function isForUser(message: MessageDBISAR, { client }: App, core: ChatCoreManager): boolean {
  const me = core.account.currentPubKey;
  if (client.hub.isMessageInOpenChat(message))
    return message.type === MessageType.system || message.sender !== me;
  if (!isNews(message, me)) return false;
  const chat = sessionOfMessage(message, undefined, me);
  return !kindOf(chat).muterOf(chat, core).value.mute;
}

function describe(message: MessageDBISAR, { localized }: App, { account }: ChatCoreManager) {
  const { text } = localized;
  const { decryptContent, sender, type } = message;
  if (type === MessageType.system) return describeNotice(decryptContent, text, account);
  const name = getUserShowName(account.getUserNotifier(sender).value);
  const words = nameMentions(beginningOf(sessionMessageText(message, text)), account).text;
  return text('vl_common.colon', { first: name, second: words });
}

function heardOnly(words: string): HTMLElement {
  const element = document.createElement('span');
  element.role = 'img';
  element.ariaLabel = words;
  return element;
}

import type { CallMedia } from '../../platform/CallLine.ts';
import type { ChatState } from '../../vl_chat_ui/chat/Chat.tsx';
import {
  type UICustomMessage,
  type UIMessage,
  UIMessageStatus,
  type UITextMessage,
} from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { noteOpened } from '../../vl_common/files/mayFetch.ts';
import { Voices } from '../../vl_common/files/Voices.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import { AudioPlayerSingleton } from '../../vl_common/media/AudioPlayerSingleton.ts';
import { CommonImageGallery } from '../../vl_common/page/CommonImageGallery.tsx';
import { CommonVideoPage } from '../../vl_common/page/CommonVideoPage.tsx';
import { openWebPage } from '../../vl_common/page/openWebPage.ts';
import { InviteLink } from '../../vl_common/scheme/InviteLink.ts';
import { isModuleActionURI } from '../../vl_common/scheme/moduleActionLink.ts';
import { ScanUtils } from '../../vl_common/scheme/ScanUtils.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { messageViews } from '../bubble/messageViews.tsx';
import { CommonLongContentPage } from '../conversation/CommonLongContentPage.tsx';
import { whyReadOnly } from '../conversation/whyReadOnly.ts';
import type { CustomMessage, MediaMessage, Voice } from '../message/customMessage.ts';
import { whyUnsent } from '../message/messageDetails.ts';
import type { CustomMessageType } from '../message/messageKinds.ts';
import { personIn } from '../message/personIn.ts';
import { type Picture, sourceOf } from '../message/pictureMessage.ts';
import type { ChatParts } from './ChatParts.ts';

/** What taps and swipes in a conversation do. */
export class ChatGestureHandler {
  constructor(
    private readonly chat: ChatParts,
    private readonly chatState: () => ChatState | null,
  ) {}

  readonly messagePressHandler = (message: UIMessage): void => {
    if (message.type === 'text') this.textMessagePressHandler(message);
    if (message.type === 'custom')
      this.customMessagePressHandler(message, message.metadata as CustomMessage);
  };

  /** Opens the whole text, or the person whose key it is. */
  private textMessagePressHandler(message: UITextMessage): void {
    const { app } = this.chat;
    const pubkey = personIn(message.text);
    if (pubkey) void app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey });
    else CommonLongContentPage.present(app, message);
  }

  private customMessagePressHandler<Type extends CustomMessageType>(
    message: UICustomMessage,
    { type, content }: CustomMessage<Type>,
  ): void {
    const { core, dataController } = this.chat;
    const { url = '' } = content as { url?: string };
    const file = { url, sender: message.author.id, hasWritten: dataController.hasWritten.value };
    noteOpened(file, core).catch(console.error);
    messageViews[type].press(content, this, message);
  }

  /** Calls the other one of two people, or leads back to the call that is already on. */
  readonly startCall = async (media: CallMedia): Promise<void> => {
    const { app, core, otherUser: peer, session } = this.chat;
    const privateGroupId = session.groupId || session.chatId;
    if (peer && !whyReadOnly(session, core))
      await app.modules.module('vl_call')?.startCall({ media, peer, privateGroupId });
  };

  /** Plays the voice, or pauses it. */
  async audioMessagePressHandler(voice: Voice): Promise<void> {
    const { app, core } = this.chat;
    const { client, localized, overlays } = app;
    const player = AudioPlayerSingleton.of(core, client.mediaTurn);
    const { value: playing } = player.playing;
    if (playing?.id === voice.encrypted && !playing.isPaused) return player.pause();
    try {
      const load = async () => (await Voices.of(core, client).open(voice, { isUrgent: true })).file;
      await player.play(voice.encrypted, load);
    } catch (error) {
      const words = explainFailure(error, localized.text, 'vl_chat.voice_not_loaded');
      CommonToast.show(overlays, words);
    }
  }

  async videoMessagePressHandler(film: MediaMessage['content']): Promise<void> {
    const { app, core } = this.chat;
    const { inTheMaking } = app.client.filesOf(core);
    if (!inTheMaking.value.has(film.fileId)) await CommonVideoPage.show(app, sourceOf(film));
  }

  /** Opens the photo, with all others of the conversation beside it. */
  async imageMessagePressHandler(
    { id, remoteId = id }: UIMessage,
    picture: Picture,
  ): Promise<void> {
    const { app, dataController } = this.chat;
    try {
      await CommonImageGallery.show(app, {
        image: { id: remoteId, ...sourceOf(picture) },
        loadImageList: () => dataController.loadPictures(),
        thumbnailOf: ({ id }) => {
          const row = CSS.escape(dataController.getMessage(id)?.id ?? id);
          return document.querySelector(`[data-id="${row}"] img`);
        },
      });
    } catch (error) {
      this.chat.showFailure(error);
    }
  }

  /** Opens the link of a card. Others may have written anything into it, so only web pages and people open. */
  cardPressHandler(link: string): void {
    if (isModuleActionURI(link) || /^nostr:/i.test(link)) this.follow(link);
    else if (URL.canParse(link) && /^https?:$/.test(new URL(link).protocol))
      this.linkPressHandler(new URL(link).href);
  }

  readonly messageStatusPressHandler = async ({ id }: UIMessage): Promise<void> => {
    const { app, core, dataController, session } = this.chat;
    const { overlays, localized } = app;
    const message = dataController.getMessage(id);
    if (message?.status === UIMessageStatus.warning) {
      const content = localized.text('vl_chat.gift_wrapped_message_warning');
      await KnAlertDialog.show(overlays, [KnAlertAction.ok], { content });
    }
    if (message?.status !== UIMessageStatus.error || isReadOnly(session, core)) return;
    const stored = await core.messages.loadMessageDBFromDB(message.remoteId ?? '');
    const reason = stored && whyUnsent(stored);
    const title = localized.text('vl_chat.message_resend_hint');
    const content = reason ? explainFailure(reason, localized.text) : '';
    const confirmText = localized.text('vl_chat.send');
    if (!(await KnAlertDialog.confirm(overlays, { title, content, confirmText }))) return;
    try {
      await this.chat.sender.resendMessage(message);
    } catch (error) {
      this.chat.showFailure(error);
    }
  };

  /** Lets the next text answer this message. */
  readonly quoteMenuItemPressHandler = (message: UIMessage): void => {
    const chatState = this.chatState();
    chatState?.holdMessage(message.id);
    chatState?.inputFocus();
    this.chat.replyHandler.updateReplyMessage(message);
  };

  readonly linkPressHandler = (url: string): void => {
    const { app, core } = this.chat;
    const { nostrWebGatewayPrefix = 'nostr:', webOrigin } = app.client.needs.operator;
    // Opened in another tab, the app would find its data in use.
    if (InviteLink.isOne(url, webOrigin) || core.channels.decodeChannel(url)) {
      this.follow(url);
      return;
    }
    const href = url.replace(/^nostr:/i, nostrWebGatewayPrefix);
    if (/^(https?|mailto):/i.test(href)) openWebPage(href);
  };

  private follow(link: string): void {
    new ScanUtils(this.chat.app).analysis(link).catch((error) => this.chat.showFailure(error));
  }
}

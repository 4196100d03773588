import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import { Failure } from '../../platform/Failure.ts';
import type { Recording } from '../../platform/RecordVoice.ts';
import { type SpokenVoice, VoiceRecorder } from '../../vl_chat_ui/input/VoiceRecorder.ts';
import { UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { keepLocked, newLock } from '../../vl_common/files/lockedFiles.ts';
import { LOCKED_VOICE } from '../../vl_common/files/Voices.ts';
import { voiceMessage } from '../message/customMessage.ts';
import type { ChatParts } from './ChatParts.ts';
import { ChatStrategyFactory } from './ChatStrategyFactory.ts';

/** What people say in one conversation, from the microphone to the disk. `UnsentFiles` brings it to the others. */
export class ChatVoiceHandler {
  readonly recorder: VoiceRecorder;

  constructor(
    private readonly chat: ChatParts,
    scrollToNewestMessage: () => Promise<void>,
  ) {
    this.recorder = new VoiceRecorder({
      record: () => this.record(),
      send: async (voice) => {
        await scrollToNewestMessage();
        await this.chat.core.circle.work.track(this.send(voice));
      },
      tellTooShort() {
        const { localized, overlays } = chat.app;
        CommonToast.show(overlays, localized.text('vl_chat_ui.press_duration_too_short'));
      },
      showFailure: (error) => chat.showFailure(error),
    });
  }

  /** What plays falls silent first, or it would be on the recording. */
  private record(): Promise<Recording> {
    const { host, mediaTurn } = this.chat.app.client;
    if (!mediaTurn.take(this.giveWay))
      throw new Failure('CallIsOnError', 'The call has the microphone');
    return host.recordVoice();
  }

  private readonly giveWay = () => this.recorder.interrupt();

  /** The voice's bubble is there before anything else happens, and goes again when the device is full. */
  private async send({ file, seconds }: SpokenVoice): Promise<void> {
    const { app, author, core, dataController, isSelfChat: isLocal, session } = this.chat;
    const { client } = app;
    const lock = newLock();
    const metadata = voiceMessage({ ...lock, seconds, mimeType: LOCKED_VOICE });
    const messageId = crypto.randomUUID();
    const place = { author, isMe: true, roomId: session.chatId };
    dataController.addMessage({
      id: messageId,
      type: 'custom',
      metadata,
      createdAt: Date.now(),
      ...place,
    });
    try {
      const strategy = ChatStrategyFactory.getStrategy(session, core);
      const createdAt = await strategy.nextTime();
      await keepLocked(await file, client.filesOf(core), client.host.threads, lock);
      dataController.updateMessage(messageId, {
        remoteId: messageId,
        createdAt: createdAt * 1000,
      });
      const content = JSON.stringify(metadata);
      const held = { messageId, type: MessageType.template, content, createdAt };
      await strategy.holdMessage(held, { isLocal });
      if (dataController.getMessage(messageId)?.status === undefined)
        dataController.updateMessage(messageId, { status: UIMessageStatus.sending });
    } catch (error) {
      dataController.removeMessage(messageId);
      throw error;
    }
  }
}

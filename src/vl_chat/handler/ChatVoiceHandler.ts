import type { DBISAR } from '../../chatcore/common/database/DBISAR.ts';
import { remove } from '../../chatcore/common/database/recordType.ts';
import { Failure } from '../../platform/Failure.ts';
import type { Recording } from '../../platform/RecordVoice.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { type SpokenVoice, VoiceRecorder } from '../../vl_chat_ui/input/VoiceRecorder.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { keepLocked } from '../../vl_common/files/lockedFiles.ts';
import { LOCKED_VOICE } from '../../vl_common/files/Voices.ts';
import { VoiceDraftISAR } from '../drafts/VoiceDraftISAR.ts';
import { metaData } from '../message/customMessage.ts';
import { CustomMessageType } from '../message/messageKinds.ts';
import type { ChatParts } from './ChatParts.ts';

/** What people say in one conversation, from the microphone to the disk. `UnsentFiles` brings it to the others. */
export class ChatVoiceHandler {
  readonly recorder: VoiceRecorder;

  constructor(
    private readonly chat: ChatParts,
    scrollToNewestMessage: () => Promise<void>,
  ) {
    this.recorder = new VoiceRecorder({
      prepare: () => chat.app.client.host.prepareToRecord(),
      record: () => this.record(),
      send: async (voice) => {
        await scrollToNewestMessage();
        await this.chat.core.circle.work.track(this.send(voice));
      },
      keepDraft: (voice) => this.whileHere(() => this.keepDraft(voice)),
      forgetDraft: () => void this.whileHere(() => this.database.write(this.removalOfDraft())),
      tellTooShort() {
        const { localized, overlays } = chat.app;
        CommonToast.show(overlays, localized.text('vl_chat_ui.press_duration_too_short'));
      },
      showFailure: (error) => chat.showFailure(error),
    });
  }

  /** Stops what is playing and starts to record. */
  private record(): Promise<Recording> {
    const { host, mediaTurn } = this.chat.app.client;
    if (!mediaTurn.take(this.giveWay))
      throw new Failure('CallIsOnError', 'The call has the microphone');
    return host.recordVoice();
  }

  private readonly giveWay = () => this.recorder.interrupt();

  /** Changes the stored draft. While the user leaves the circle it stays as it is: they find it when they are back. */
  private async whileHere(change: () => Promise<void>): Promise<void> {
    const { work } = this.chat.core.circle;
    if (work.signal.aborted) return;
    const changing = work.track(change());
    await changing.catch((error) => console.error('A voice is not kept as it should be:', error));
  }

  /** Whether a voice is just being stored. */
  get isUnderWay(): boolean {
    return this.recorder.unstored.value > 0;
  }

  /** Brings back the voice that waited in this chat when it was closed, or when the app ended. */
  async restoreDraft(): Promise<void> {
    if (this.isUnderWay) return; // it may be the same voice
    const [draft] = await this.database.find(VoiceDraftISAR, 'WHERE chatId = ?', [this.chatId]);
    if (!draft) return;
    const { file, mimeType, seconds } = draft;
    const voice = new Blob([new Uint8Array(file)], { type: mimeType });
    this.recorder.restore({ seconds, file: Promise.resolve(voice) });
  }

  private async keepDraft(voice: SpokenVoice): Promise<void> {
    const { chatId, recorder } = this;
    const file = await voice.file;
    const bytes = new Uint8Array(await file.arrayBuffer());
    const { value: state } = recorder.state;
    if (state.step !== 'kept' || state.voice !== voice) return;
    const { seconds } = voice;
    this.database.saveToDB(VoiceDraftISAR, { chatId, seconds, mimeType: file.type, file: bytes });
  }

  private removalOfDraft(): Write {
    return remove(VoiceDraftISAR, 'WHERE chatId = ?', [this.chatId]);
  }

  private get chatId(): string {
    return this.chat.session.chatId;
  }

  private get database(): DBISAR {
    return this.chat.core.circle.database;
  }

  /** Stores the voice. Its bubble is there as soon as the file lies locked on this device, as with photos. */
  private async send({ file, seconds }: SpokenVoice): Promise<void> {
    const { app, core, held } = this.chat;
    const { client } = app;
    const [createdAt, whole] = await Promise.all([held.nextTime(), file]);
    const lock = await keepLocked(whole, client.filesOf(core), client.host.threads);
    const voice = { ...lock, seconds, mimeType: LOCKED_VOICE };
    const content = metaData(CustomMessageType.voice, voice);
    await held.hold({ content, createdAt }, () => [this.removalOfDraft()]);
  }
}

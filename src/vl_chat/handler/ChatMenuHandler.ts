import { mayChangeGroup } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnPicker, type KnPickerItem } from '../../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { canDeleteForAll, kindOf } from '../../vl_common/hub/chatKinds.ts';
import { copyPicture } from '../../vl_common/media/copyPicture.ts';
import { ImageSaveUtils } from '../../vl_common/media/ImageSaveUtils.ts';
import { copyText } from '../../vl_common/page/copyText.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { ReportDialog } from '../conversation/ReportDialog.tsx';
import { type Picture, sourceOf } from '../message/pictureMessage.ts';
import type { ChatParts } from './ChatParts.ts';

type DeleteOption = 'local' | 'remote';

/** What the menu of a message does. */
export class ChatMenuHandler {
  constructor(private readonly chat: ChatParts) {}

  async copy(text: string): Promise<void> {
    await copyText(this.chat.app, text).catch((error) => this.chat.showFailure(error));
  }

  async copyPicture(picture: Picture): Promise<void> {
    const { app, core } = this.chat;
    await copyPicture(app, core, sourceOf(picture)).catch((error) =>
      CommonToast.show(
        app.overlays,
        explainFailure(error, app.localized.text, 'vl_chat.get_image_data_failed'),
      ),
    );
  }

  async savePicture(picture: Picture): Promise<void> {
    const { app, core } = this.chat;
    await ImageSaveUtils.saveImageToGallery(app, core, sourceOf(picture));
  }

  /** Deletes a reported message from this device. The report is sent to nobody. */
  async report(message: UIMessage): Promise<void> {
    const { app } = this.chat;
    if (await ReportDialog.show(app)) await this.performDeleteAction(message, 'local');
  }

  async delete(message: UIMessage): Promise<void> {
    const { localized, overlays } = this.chat.app;
    const title = localized.text('vl_chat.message_delete_hint');
    const option = await KnPicker.show(overlays, this.deleteOptions(message), title);
    if (option) await this.performDeleteAction(message, option);
  }

  private deleteOptions(message: UIMessage): KnPickerItem<DeleteOption>[] {
    const { app, core, isSelfChat, otherUser, session } = this.chat;
    const { text } = app.localized;
    const option = (label: string, value: DeleteOption) => ({ label, value, isDestructive: true });
    if (isSelfChat) return [option(text('vl_chat.delete'), 'local')];
    const options = [option(text('vl_chat.delete_message_me_action_mode'), 'local')];
    const { admins } = kindOf(session);
    if (!canDeleteForAll(session, core)) return options;
    const isAllowed = admins
      ? admins.isAdmin(session.chatId, core)
      : message.isMe || this.isAdmin();
    if (otherUser) {
      const otherName = getUserShowName(core.account.getUserNotifier(otherUser).value);
      const label = text('vl_chat.delete_message_me_and_other_action_mode', { otherName });
      options.push(option(label, 'remote'));
    } else if (isAllowed) {
      options.push(option(text('vl_chat.delete_message_everyone_action_mode'), 'remote'));
    }
    return options;
  }

  private isAdmin(): boolean {
    const { core, session } = this.chat;
    const group = core.groups.groups.get(session.groupId ?? '')?.value;
    return group !== undefined && mayChangeGroup(core.groups.roleIn(group));
  }

  async performDeleteAction(message: UIMessage, option: DeleteOption): Promise<void> {
    const { overlays, localized } = this.chat.app;
    try {
      expectSuccess(await VLLoading.during(overlays, () => this.deleteMessage(message, option)));
    } catch (error) {
      const { text } = localized;
      CommonToast.show(overlays, explainFailure(error, text, 'vl_chat.delete_failed'));
    }
  }

  /** The bubble disappears once the message is deleted. */
  private async deleteMessage(
    { remoteId: messageId = '', sourceKey }: UIMessage,
    option: DeleteOption,
  ): Promise<OKEvent> {
    const { core, session } = this.chat;
    const { groups, messages } = core;
    const group = groups.groups.get(session.groupId ?? '')?.value;
    const isForAll = option === 'remote';
    const { admins } = kindOf(session);
    if (isForAll && admins) return admins.deleteForAll(session.chatId, messageId, core);
    if (group?.isMLSGroup) return groups.chat.deleteMLSGroupMessages([messageId], group, isForAll);
    // A message whose file is still on its way has not reached the others.
    if (isForAll && sourceKey) return messages.deleteMessageFromRelay(messageId);
    await messages.deleteMessagesFromDB([messageId]);
    return { eventId: messageId, status: true, message: '' };
  }
}

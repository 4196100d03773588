import type { InputMoreItem } from '../../vl_chat_ui/input/InputMoreItem.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { photosAndFilms } from '../../vl_common/files/photosAndFilms.ts';
import { ImagePickerUtils } from '../../vl_common/media/ImagePickerUtils.ts';
import { ChatSendImagePrepareDialog } from '../conversation/ChatSendImagePrepareDialog.tsx';
import { askBeforeSharing } from '../share/askBeforeSharing.tsx';
import { ChatMediaSender } from './ChatMediaSender.ts';
import type { ChatParts } from './ChatParts.ts';

/** What people send beside texts: from the "+", from the clipboard, and from other windows. */
export class ChatInputMoreHandler {
  readonly inputMoreItems: readonly InputMoreItem[] = [
    {
      id: 'album',
      title: () => this.chat.app.localized.text('vl_chat_ui.input_more_album'),
      icon: 'photo_library',
      action: () => void this.albumPressHandler(),
    },
    {
      id: 'camera',
      title: () => this.chat.app.localized.text('vl_chat_ui.input_more_camera'),
      icon: 'photo_camera',
      action: () => void this.cameraPressHandler(),
    },
    {
      id: 'video',
      title: () => this.chat.app.localized.text('vl_chat_ui.input_more_video'),
      icon: 'videocam',
      action: () => void this.videoPressHandler(),
    },
  ];
  private readonly sender: ChatMediaSender;

  constructor(
    private readonly chat: ChatParts,
    private readonly scrollToNewestMessage: () => Promise<void>,
  ) {
    this.sender = new ChatMediaSender(chat);
  }

  readonly pastePressHandler = async (picture: File): Promise<void> => {
    if (await ChatSendImagePrepareDialog.show(this.chat.app, picture)) await this.send([picture]);
  };

  /** Takes what people drag into the chat on a computer. */
  readonly dropHandler = async (files: File[]): Promise<void> => {
    const { app } = this.chat;
    const { films, photos } = await photosAndFilms(files, app);
    const found = films.length + photos.length;
    if (found < files.length)
      CommonToast.show(app.overlays, app.localized.text('vl_chat.file_cannot_be_shared'));
    if (!found || !(await askBeforeSharing(app, { films, photos, text: '' }))) return;
    await this.send(photos);
    await this.sendFilms(films.map(({ file }) => file));
  };

  private async albumPressHandler(): Promise<void> {
    await this.send(await ImagePickerUtils.pickImages());
  }

  /** Takes a photo with the camera at the back of the phone. */
  private async cameraPressHandler(): Promise<void> {
    const photo = await ImagePickerUtils.openCamera('environment');
    if (photo) await this.send([photo]);
  }

  private async videoPressHandler(): Promise<void> {
    await this.sendFilms(await ImagePickerUtils.pickVideos());
  }

  private async sendFilms(films: File[]): Promise<void> {
    await this.send(films, async () => {
      const { ChatFilmSender } = await import('./ChatFilmSender.ts');
      await new ChatFilmSender(this.chat).sendFilms(films);
    });
  }

  private async send(files: File[], store = () => this.sender.sendPhotos(files)): Promise<void> {
    if (!files.length) return;
    try {
      await this.scrollToNewestMessage();
      await store();
    } catch (error) {
      this.chat.showFailure(error);
    }
  }
}

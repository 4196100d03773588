import type { InputMoreItem } from '../../vl_chat_ui/input/InputMoreItem.ts';
import { ImagePickerUtils } from '../../vl_common/media/ImagePickerUtils.ts';
import { ChatSendImagePrepareDialog } from '../conversation/ChatSendImagePrepareDialog.tsx';
import { ChatMediaSender } from './ChatMediaSender.ts';
import type { ChatParts } from './ChatParts.ts';

/** What people send beside texts: from the "+", and from the clipboard. */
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

  private async albumPressHandler(): Promise<void> {
    await this.send(await ImagePickerUtils.pickImages());
  }

  /** Takes a photo with the camera at the back of the phone. */
  private async cameraPressHandler(): Promise<void> {
    const photo = await ImagePickerUtils.openCamera('environment');
    if (photo) await this.send([photo]);
  }

  private async videoPressHandler(): Promise<void> {
    const films = await ImagePickerUtils.pickVideos();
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

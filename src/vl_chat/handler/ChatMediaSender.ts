import type { NoticeKind } from '../../chatcore/chat/messages/noticeContent.ts';
import type { ReducedPhoto } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { keepLocked } from '../../vl_common/files/lockedFiles.ts';
import type { ChosenFileISAR } from '../drafts/ChosenFileISAR.ts';
import { imageSendingMetaData } from '../message/customMessage.ts';
import { sourceOf } from '../message/pictureMessage.ts';
import { ChosenFiles, type FilesPlace } from './ChosenFiles.ts';

interface ChosenPhoto {
  readonly record: ChosenFileISAR;
  open(): Promise<Blob>;
}

/**
 * Puts photos into one conversation. Each is there as soon as it lies locked on this device; `UnsentFiles` brings it to
 * the others.
 */
export class ChatMediaSender {
  private readonly chosen: ChosenFiles;

  constructor(private readonly chat: FilesPlace) {
    this.chosen = new ChosenFiles(chat.app.client, chat.core);
  }

  /** Stores photos in this order, before all that is written from now on. Leaving the circle waits for it. */
  sendPhotos(photos: readonly Blob[]): Promise<void> {
    return this.chat.core.circle.work.track(this.sendNew(photos));
  }

  /** Stores photos that were chosen before the app ended. */
  async sendKept(records: readonly ChosenFileISAR[]): Promise<void> {
    const photos = records.map((record) => ({ record, open: () => this.chosen.open(record) }));
    await this.storeAll(photos, 'photosNotSent');
  }

  private async sendNew(photos: readonly Blob[]): Promise<void> {
    const chosen = await this.chosen.note(photos, this.chat, { isFilm: false });
    const opened = chosen.map(({ file, record }) => ({ record, open: async () => file }));
    const storing = this.storeAll(opened, 'photosNotOpened');
    await Promise.all([storing, this.chosen.copy(chosen)]);
  }

  /** People read `complaint` about those that can't be opened. */
  private async storeAll(photos: readonly ChosenPhoto[], complaint: NoticeKind): Promise<void> {
    const records = photos.map(({ record }) => record);
    const storing = this.storeEach(photos, complaint);
    await this.chosen.during(records, storing);
  }

  private async storeEach(photos: readonly ChosenPhoto[], complaint: NoticeKind): Promise<void> {
    const { reducePhoto } = this.chat.app.client.host.threads.runAlgorithmTask;
    const unopened: ChosenFileISAR[] = [];
    let storing = Promise.resolve(); // while the next one is made smaller
    for (const { record, open } of photos) {
      const reducing = open().then((photo) => reducePhoto(photo));
      const reduced = await reducing.catch((error) => {
        if (nameOfError(error) === 'AlteredPicturesError') throw error; // no photo gets out of this browser
        console.warn('A photo cannot be opened:', error);
      });
      await storing;
      if (reduced) storing = this.store(reduced, record);
      else unopened.push(record);
      storing.catch(() => {}); // the next `await storing` throws the error
    }
    await storing;
    await this.chosen.giveUp(complaint, unopened, this.chat);
  }

  private async store(photo: ReducedPhoto, record: ChosenFileISAR): Promise<void> {
    const { work } = this.chat.core.circle;
    try {
      await this.hold(photo, record);
    } catch (error) {
      if (nameOfError(error) !== 'DiskFullError') throw error;
      await this.chosen.forget(record); // the copy of the large photo has taken its space
      await this.hold(photo, record);
    }
    work.start('Deleting the copy of a photo', this.chosen.forget(record));
  }

  private async hold({ file, ...size }: ReducedPhoto, record: ChosenFileISAR): Promise<void> {
    const { app, core, held } = this.chat;
    const { createdAt, writtenFor } = record;
    const { client } = app;
    const files = client.filesOf(core);
    const locked = await keepLocked(file, files, client.host.threads);
    const content = imageSendingMetaData({ ...locked, ...size });
    files.pictures.show(sourceOf({ url: '', ...locked }), file).leave(); // ready for its bubble
    await held.hold({ content, createdAt, writtenFor }, () => this.chosen.settle(record));
  }
}

import type { ReducedPhoto } from '../../chatcore/common/thread/AlgorithmTasks.ts';
import { keepLocked } from '../../vl_common/files/lockedFiles.ts';
import { imageSendingMetaData } from '../message/customMessage.ts';
import { sourceOf } from '../message/pictureMessage.ts';
import type { ChatParts } from './ChatParts.ts';
import { tellUnsent } from './tellUnsent.ts';

/**
 * Puts photos into one conversation. Each is there as soon as it lies locked on this device; `UnsentFiles` brings it to
 * the others.
 */
export class ChatMediaSender {
  constructor(private readonly chat: ChatParts) {}

  /** Stores photos in this order, before all that is written from now on. Leaving the circle waits for it. */
  sendPhotos(photos: readonly Blob[]): Promise<void> {
    return this.chat.core.circle.work.track(this.storeAll(photos));
  }

  private async storeAll(photos: readonly Blob[]): Promise<void> {
    const { app, sender } = this.chat;
    const { reducePhoto } = app.client.host.threads.runAlgorithmTask;
    const chosen: { photo: Blob; createdAt: number }[] = [];
    for (const photo of photos) chosen.push({ photo, createdAt: await sender.nextTime() });
    const unopened: Blob[] = [];
    let storing = Promise.resolve(); // while the next one is made smaller
    for (const { photo, createdAt } of chosen) {
      const reduced = await reducePhoto(photo).catch((error) => {
        console.warn('A photo cannot be opened:', error);
      });
      await storing;
      if (reduced) storing = this.store(reduced, createdAt);
      else unopened.push(photo);
      storing.catch(() => {}); // the next `await storing` throws the error
    }
    await storing;
    await tellUnsent('photosNotOpened', unopened, this.chat);
  }

  private async store({ file, ...size }: ReducedPhoto, createdAt: number): Promise<void> {
    const { app, core, sender } = this.chat;
    const { client } = app;
    const files = client.filesOf(core);
    const locked = await keepLocked(file, files, client.host.threads);
    const content = imageSendingMetaData({ ...locked, ...size });
    files.pictures.show(sourceOf({ url: '', ...locked }), file).leave(); // ready for its bubble
    await sender.holdMessage({ content, createdAt });
  }
}

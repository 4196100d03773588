import { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { FilmFacts } from '../../platform/FilmFacts.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { hidePlace } from '../../vl_common/files/hidePlace.ts';
import { LARGEST_FILES } from '../../vl_common/files/largestFiles.ts';
import { keepLocked, type LockedFile, newLock } from '../../vl_common/files/lockedFiles.ts';
import { UploadManager } from '../../vl_common/files/UploadManager.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { ChosenFileISAR } from '../drafts/ChosenFileISAR.ts';
import { videoMetaData } from '../message/customMessage.ts';
import type { ChatParts } from './ChatParts.ts';
import { type Chosen, ChosenFiles } from './ChosenFiles.ts';

/** In bytes. A locked film has 16 more, and no device downloads a larger file. */
const LARGEST_FILM = LARGEST_FILES.film - 16;
/** In seconds. A large film that lasts longer would be too large even after it was made smaller. */
const LONGEST_LARGE_FILM = 150;

interface ChosenFilm {
  film: Blob;
  facts: FilmFacts;
  record: ChosenFileISAR;
}

/** Puts films into one conversation, as `ChatMediaSender` does it with photos. */
export class ChatFilmSender {
  private readonly chosen: ChosenFiles;

  constructor(private readonly chat: ChatParts) {
    this.chosen = new ChosenFiles(chat.app.client, chat.core);
  }

  /** Stores films in this order, before all that is written from now on. Leaving the circle waits for it. */
  async sendFilms(films: readonly Blob[]): Promise<void> {
    const { app, core } = this.chat;
    // A long film takes seconds to lock, and has no bubble before.
    const storing = () => core.circle.work.track(this.storeNew(films));
    const large = await VLLoading.during(app.overlays, storing);
    for (const film of large) await this.storeLarge(film);
  }

  /** Stores the films that are small enough, and returns the others: making one smaller takes minutes. */
  private async storeNew(films: readonly Blob[]): Promise<ChosenFilm[]> {
    const chosen = await this.chosen.note(films, this.chat, { isFilm: true });
    const records = chosen.map(({ record }) => record);
    return (await this.chosen.during(records, this.storeEach(chosen))) ?? [];
  }

  private async storeEach(chosen: readonly Chosen[]): Promise<ChosenFilm[]> {
    const { lookAtFilm } = this.chat.app.client.host.threads.runAlgorithmTask;
    const large: ChosenFilm[] = [];
    const unopened: ChosenFileISAR[] = [];
    const tooLarge: ChosenFileISAR[] = [];
    for (const { file: film, record } of chosen) {
      const facts = await lookAtFilm(film).catch((error) => {
        console.warn('A film cannot be opened:', error);
      });
      if (!facts) unopened.push(record);
      else if (film.size <= LARGEST_FILM) await this.store({ film, facts, record });
      else if (facts.still && facts.seconds <= LONGEST_LARGE_FILM)
        large.push({ film, facts, record });
      else tooLarge.push(record);
    }
    await this.chosen.giveUp('filmsNotOpened', unopened, this.chat);
    await this.chosen.giveUp('filmsTooLarge', tooLarge, this.chat);
    return large;
  }

  private async store({ film, facts, record }: ChosenFilm): Promise<void> {
    const { app, core } = this.chat;
    const files = app.client.filesOf(core);
    const lock = await keepLocked(await hidePlace(film), files, app.client.host.threads);
    await this.hold(lock, facts, record);
  }

  /** Shows the film's bubble at once, and removes it when the film cannot be made smaller. */
  private async storeLarge({ film, facts, record }: ChosenFilm): Promise<void> {
    const { app, core } = this.chat;
    const { threads } = app.client.host;
    const { work } = core.circle;
    const files = app.client.filesOf(core);
    const { inTheMaking } = files;
    const lock = newLock();
    const { fileId } = lock;
    inTheMaking.value = new Set([...inTheMaking.value, fileId]);
    let content = '';
    try {
      content = await this.hold(lock, facts, record);
      const progress = UploadManager.getUploadProgress(files, fileId);
      const reduced = await threads.runAlgorithmTask.reduceFilm(film, (share) => {
        progress.value = share;
      });
      if (!work.signal.aborted) await keepLocked(reduced, files, threads, lock);
    } catch (error) {
      if (work.signal.aborted) return;
      await this.chosen.forget(record);
      await this.removeHeld(content);
      const words = explainFailure(error, app.localized.text, 'vl_chat.video_is_too_large');
      CommonToast.show(app.overlays, words);
    } finally {
      inTheMaking.value = new Set([...inTheMaking.value].filter((id) => id !== fileId));
    }
  }

  /** Stores the film's message, and returns its content. */
  private async hold(lock: LockedFile, facts: FilmFacts, record: ChosenFileISAR): Promise<string> {
    const { app, core, held } = this.chat;
    const { createdAt, writtenFor } = record;
    const { width, height, still } = facts;
    const { fileId, encrypted: decryptKey } = lock;
    const { stills } = await app.client.filesOf(core).films();
    if (still) await stills.keep({ url: '', fileId, decryptKey }, still);
    const content = videoMetaData({ ...lock, width, height });
    await held.hold({ content, createdAt, writtenFor }, () => this.chosen.settle(record));
    await this.chosen.forget(record);
    return content;
  }

  private async removeHeld(content: string): Promise<void> {
    const { circle, messages } = this.chat.core;
    const held = await circle.database.find(MessageDBISAR, 'WHERE decryptContent = ?', [content]);
    await messages.deleteMessagesFromDB(held.map(({ messageId }) => messageId));
  }
}

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { NoticeKind } from '../../chatcore/chat/messages/noticeContent.ts';
import { put, remove, update } from '../../chatcore/common/database/recordType.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import { keepLocked, newLock, openLocked } from '../../vl_common/files/lockedFiles.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ChosenFileISAR } from '../drafts/ChosenFileISAR.ts';
import type { ChatParts } from './ChatParts.ts';

/** A photo may be so large that the app ends each time it is opened. */
const MOST_ATTEMPTS = 2;

/** What senders of files need of a conversation, whether it is open or not. */
export interface FilesPlace extends Pick<ChatParts, 'core' | 'held' | 'session'> {
  readonly app: Pick<VLApp, 'client'>;
}

/** What somebody has just chosen. */
export interface Chosen {
  readonly file: Blob;
  readonly record: ChosenFileISAR;
}

/**
 * Remembers what people have chosen for a conversation until its message is stored. On a slow phone that takes seconds for
 * each photo, and the app may be closed meanwhile: `sendChosen` goes on when it starts again.
 */
export class ChosenFiles {
  private readonly inTurn = oneAfterTheOther();
  private readonly forgotten = new Set<string>();

  constructor(
    private readonly client: VLApp['client'],
    private readonly core: ChatCoreManager,
  ) {}

  /** Notes files with the times of their messages. From now on people read it if one of them is lost. */
  async note(
    files: readonly Blob[],
    { held, session: { chatId } }: FilesPlace,
    { isFilm }: { isFilm: boolean },
  ): Promise<Chosen[]> {
    const chosen: Chosen[] = [];
    for (const file of files) {
      const createdAt = await held.nextTime();
      const message = { chatId, createdAt, writtenFor: held.readers };
      const name = file instanceof File ? file.name : '';
      const state = { isFilm, attempts: 0, isSettled: false };
      chosen.push({ file, record: { ...newLock(), ...message, name, ...state } });
    }
    const records = chosen.map(({ record }) => record);
    await this.core.circle.database.write(put(ChosenFileISAR, ...records)).catch(warn);
    return chosen;
  }

  /**
   * Keeps a locked copy of each. It begins with the last one, since the first ones are stored soon. On a full device they go
   * all the same, as long as the app is open.
   */
  async copy(chosen: readonly Chosen[]): Promise<void> {
    const { client, core } = this;
    const copyAll = async () => {
      for (const { file, record } of chosen.toReversed())
        if (!this.forgotten.has(record.fileId))
          await keepLocked(file, client.filesOf(core), client.host.threads, record);
    };
    await this.inTurn(copyAll).catch(warn);
  }

  /** Returns the copy that was made before the app ended. */
  async open(record: ChosenFileISAR): Promise<Blob> {
    const { client, core } = this;
    const attempts = record.attempts + 1;
    if (attempts > MOST_ATTEMPTS) throw new Error('The app has ended each time');
    await core.circle.database.write(put(ChosenFileISAR, { ...record, attempts }));
    return openLocked(record, client.filesOf(core), client.host.threads);
  }

  /** Returns what is written together with a file's message. `forget` follows. */
  settle(...records: ChosenFileISAR[]): Write[] {
    return records.map(({ fileId }) =>
      update(ChosenFileISAR, { isSettled: true }, 'WHERE fileId = ?', [fileId]),
    );
  }

  /** Deletes the copies, then what is noted of them: so none stays that nobody knows. */
  async forget(...records: ChosenFileISAR[]): Promise<void> {
    const { client, core } = this;
    const { imageCache } = client.filesOf(core);
    for (const { fileId } of records) this.forgotten.add(fileId);
    await this.inTurn(async () => {
      for (const { fileId } of records) {
        await imageCache.removeFile(fileId);
        await core.circle.database.write(remove(ChosenFileISAR, 'WHERE fileId = ?', [fileId]));
      }
    });
  }

  /** Says in the chat which files are not sent: a dialog would interrupt whoever has begun to write. */
  async giveUp(
    kind: NoticeKind,
    records: readonly ChosenFileISAR[],
    { held }: FilesPlace,
  ): Promise<void> {
    if (!records.length) return;
    const files = records.map(({ name }) => name);
    await held.addNotice({ kind, files }, () => this.settle(...records));
    await this.forget(...records);
  }

  /**
   * Awaits what stores the messages of these files. When it fails people read why, and nothing of it comes back later. When
   * they leave the circle meanwhile, it goes on once they are back.
   */
  async during<Result>(
    records: readonly ChosenFileISAR[],
    storing: Promise<Result>,
  ): Promise<Result | undefined> {
    try {
      return await storing;
    } catch (error) {
      if (this.core.circle.work.signal.aborted) return undefined;
      await this.forget(...records);
      throw error;
    }
  }
}

function warn(error: unknown): void {
  console.warn('What was chosen is not kept:', error);
}

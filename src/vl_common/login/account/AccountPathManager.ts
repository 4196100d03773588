import { getDatabaseName } from '../../../chatcore/common/database/getDatabaseName.ts';
import type { Files } from '../../../platform/Files.ts';
import type { SqlStore } from '../../../platform/SqlStore.ts';
import { getAccountDatabaseName } from './initAccountDatabase.ts';

const ACCOUNTS = 'accounts';

/** Where accounts and circles have their files, and how these go: a folder for each account, in it one for each circle. */
export class AccountPathManager {
  /** `here` tells who is signed in, and in which circle. */
  constructor(
    private readonly files: Files,
    private readonly databases: Pick<SqlStore, 'list' | 'remove'>,
    private readonly here: () => { publicKey: string; circleId: string },
  ) {}

  getCircleCachePath(publicKey: string, circleId: string): string {
    return `${circleFolder(publicKey, circleId)}/cache`;
  }

  getCircleImageCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Image`;
  }

  getCircleFileCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/File`;
  }

  getCircleAudioCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Audio`;
  }

  getCircleVideoCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Video`;
  }

  /** For what people say about themselves, until they log out. */
  getProfilePath(publicKey: string): string {
    return `${ACCOUNTS}/${publicKey}/profile`;
  }

  /** Gives the path of a new, empty file in the circle where the user is. It goes when the user leaves. */
  async createTempFile(extension = ''): Promise<string> {
    try {
      const { publicKey, circleId } = this.here();
      if (!publicKey) throw new Error('Invalid pubkey');
      if (!circleId) throw new Error('Invalid circle ID');
      const name = crypto.randomUUID() + (extension && `.${extension}`);
      const path = `${this.getTempPath(publicKey, circleId)}/${name}`;
      await this.files.write(path, new Blob());
      return path;
    } catch (error) {
      throw new Error(`Failed to create temp file: ${error}`, { cause: error });
    }
  }

  /** Gives how many files there were. Folders among them stay. */
  async clearCircleTempFolder(publicKey: string, circleId: string): Promise<number> {
    const folder = this.getTempPath(publicKey, circleId);
    const { files } = await this.list(folder);
    const removals = files.map((file) => this.files.remove(`${folder}/${file}`));
    const outcomes = await Promise.allSettled(removals);
    return outcomes.filter(({ status }) => status === 'fulfilled').length;
  }

  async clearAccountTempFolders(publicKey: string): Promise<number> {
    const { folders } = await this.list(circlesFolder(publicKey));
    const counts = folders.map((circleId) => this.clearCircleTempFolder(publicKey, circleId));
    return sum(await Promise.all(counts));
  }

  async clearAllTempFolders(): Promise<number> {
    const { folders } = await this.list(ACCOUNTS);
    return sum(await Promise.all(folders.map((key) => this.clearAccountTempFolders(key))));
  }

  async deleteProfile(publicKey: string): Promise<void> {
    await this.files.remove(this.getProfilePath(publicKey));
  }

  /** With its database, which must be closed. Answers whether nothing is left. */
  deleteCircleFolder(publicKey: string, circleId: string): Promise<boolean> {
    const database = getDatabaseName(publicKey, circleId);
    return this.delete(circleFolder(publicKey, circleId), (name) => name === database);
  }

  /** With its databases and those of its circles, which must be closed. Answers whether nothing is left. */
  deleteAccountFolder(publicKey: string): Promise<boolean> {
    const database = getAccountDatabaseName(publicKey);
    const circles = getDatabaseName(publicKey, '');
    return this.delete(
      `${ACCOUNTS}/${publicKey}`,
      (name) => name === database || name.startsWith(circles),
    );
  }

  private async delete(folder: string, isInIt: (database: string) => boolean): Promise<boolean> {
    try {
      const names = await this.databases.list();
      for (const name of names.filter(isInIt)) await this.databases.remove(name);
      await this.files.remove(folder);
      return true;
    } catch (error) {
      console.error(`Failed to delete ${folder}:`, error);
      return false;
    }
  }

  /** What cannot be looked at cannot be cleared either, and tries again next time. */
  private async list(folder: string): ReturnType<Files['list']> {
    try {
      return await this.files.list(folder);
    } catch (error) {
      console.error(`Failed to look into ${folder}:`, error);
      return { files: [], folders: [] };
    }
  }

  private getTempPath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Temp`;
  }
}

function circlesFolder(publicKey: string): string {
  return `${ACCOUNTS}/${publicKey}/circles`;
}

function circleFolder(publicKey: string, circleId: string): string {
  return `${circlesFolder(publicKey)}/${circleId}`;
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

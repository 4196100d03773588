import { getDatabaseName } from '../../../chatcore/common/database/getDatabaseName.ts';
import type { Files } from '../../../platform/Files.ts';
import type { SqlStore } from '../../../platform/SqlStore.ts';
import { getAccountDatabaseName } from './initAccountDatabase.ts';

const ACCOUNTS = 'accounts';

/** Names and deletes the folders of accounts and circles. An account's folder has one for each circle in it. */
export class AccountPathManager {
  /** `here` returns who is signed in, and in which circle. */
  constructor(
    private readonly files: Files,
    private readonly databases: Pick<SqlStore, 'list' | 'remove'>,
    private readonly here: () => { publicKey: string; circleId: string },
  ) {}

  getCircleCachePath(publicKey: string, circleId: string): string {
    return `${circleFolder(publicKey, circleId)}/cache`;
  }

  /** Photos, profile pictures and voices lie here. */
  getCircleImageCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Image`;
  }

  /** For other modules: nobody here calls it yet. */
  getCircleFileCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/File`;
  }

  /** For other modules: nobody here calls it yet. */
  getCircleAudioCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Audio`;
  }

  getCircleVideoCachePath(publicKey: string, circleId: string): string {
    return `${this.getCircleCachePath(publicKey, circleId)}/Video`;
  }

  /** Returns the folders with the films of all circles on this device, whoever is in them. */
  async findVideoCaches(): Promise<string[]> {
    const caches: string[] = [];
    for (const publicKey of (await this.list(ACCOUNTS)).folders)
      for (const circleId of (await this.list(circlesFolder(publicKey))).folders)
        caches.push(this.getCircleVideoCachePath(publicKey, circleId));
    return caches;
  }

  /** The folder for the user's own profile, which is deleted at logout. */
  getProfilePath(publicKey: string): string {
    return `${ACCOUNTS}/${publicKey}/profile`;
  }

  /**
   * Returns the path of a new, empty file in the current circle. It is deleted when the user leaves the circle. For other
   * modules: nobody here calls it yet.
   */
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

  /** Returns how many files were deleted. Folders among them stay. */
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

  /** Deletes a circle's files and its database, which must be closed. Returns whether nothing is left. */
  deleteCircleFolder(publicKey: string, circleId: string): Promise<boolean> {
    const database = getDatabaseName(publicKey, circleId);
    return this.delete(circleFolder(publicKey, circleId), (name) => name === database);
  }

  /** Deletes an account's files and all of its databases, which must be closed. Returns whether nothing is left. */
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

  /** Returns an empty list for a folder that cannot be read: it is cleared the next time. */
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

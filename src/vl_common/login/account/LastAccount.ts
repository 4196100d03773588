import type { SecureStore } from '../../../platform/SecureStore.ts';
import type { VLCacheManager } from '../../../vl_cache_manager/VLCacheManager.ts';

const ENTRY = 'login_manager_last_pubkey';

/**
 * Who was signed in when the app ended. A browser writes settings to the disk seconds later: when it is killed before,
 * somebody new would never find their account again. So the secure store knows it too.
 */
export class LastAccount {
  constructor(
    private readonly cache: VLCacheManager,
    private readonly secureStore: SecureStore,
  ) {}

  /** Known at once, for the first screen. Empty when there was nobody. */
  get likelyPubkey(): string {
    const pubkey = this.cache.getForeverData(ENTRY);
    return typeof pubkey === 'string' ? pubkey : '';
  }

  async read(): Promise<string> {
    const pubkey = await this.secureStore.get(ENTRY).catch(console.error);
    if (pubkey && pubkey !== this.likelyPubkey) await this.cache.saveForeverData(ENTRY, pubkey);
    return this.likelyPubkey;
  }

  async save(pubkey: string): Promise<void> {
    await this.secureStore.set(ENTRY, pubkey);
    await this.cache.saveForeverData(ENTRY, pubkey);
  }

  async forget(): Promise<void> {
    await this.cache.saveForeverData(ENTRY, undefined);
    await this.secureStore.remove(ENTRY).catch(console.error);
  }
}

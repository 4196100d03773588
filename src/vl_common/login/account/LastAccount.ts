import type { SecureStore } from '../../../platform/SecureStore.ts';
import type { VLCacheManager } from '../../../vl_cache_manager/VLCacheManager.ts';

const ENTRY = 'login_manager_last_pubkey';

/**
 * Who was signed in when the app ended. It stands in the secure store, since a browser writes settings to the disk
 * seconds later. If it were killed before, a new account would not be found again, and a logout would be undone.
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

  /** Empty when there was nobody. */
  async read(): Promise<string> {
    const pubkey = await this.secureStore.get(ENTRY).catch(console.error);
    if (pubkey === undefined) return this.likelyPubkey; // earlier versions had it in the settings only
    if (pubkey !== this.likelyPubkey) await this.cache.saveForeverData(ENTRY, pubkey);
    return pubkey;
  }

  async save(pubkey: string): Promise<void> {
    await this.secureStore.set(ENTRY, pubkey);
    await this.cache.saveForeverData(ENTRY, pubkey);
  }

  async forget(): Promise<void> {
    await this.cache.saveForeverData(ENTRY, undefined);
    // A full device cannot store an empty text, but can delete the entry.
    await this.secureStore.set(ENTRY, '').catch(() => this.secureStore.remove(ENTRY));
  }
}

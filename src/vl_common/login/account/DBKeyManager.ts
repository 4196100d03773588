import { bytesToHex } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import type { SecureStore } from '../../../platform/SecureStore.ts';
import type { SqlStore } from '../../../platform/SqlStore.ts';

const ENTRY = 'varlo_db_enc_key';
const LENGTH = 32;

/** The databases can never be opened again. People who have their private key can log in anew. */
export class LostKeyError extends Error {
  override name = 'LostKeyError';

  constructor() {
    super('The browser has lost the key of the databases');
  }
}

/** The key of all databases on this device. Without it nothing in them can ever be read again. */
export class DBKeyManager {
  private key: Promise<string> | undefined;

  constructor(
    private readonly secureStore: SecureStore,
    private readonly databases: Pick<SqlStore, 'list' | 'remove'>,
  ) {}

  /**
   * Returns the key as 64 hexadecimal digits. It is made only while there are no databases, and never because the
   * stored one cannot be read. Throws LostKeyError.
   */
  getKey(): Promise<string> {
    this.key ??= this.readOrMake().catch((error) => {
      this.key = undefined;
      throw error;
    });
    return this.key;
  }

  /** Deletes databases whose key is lost, since they can never be opened again. Called when somebody signs in. */
  async forgetLost(): Promise<void> {
    if (this.key) return;
    const names = await this.databases.list(); // first, since it fails while another tab has the databases: that one may be making the key
    if (await this.secureStore.get(ENTRY)) return;
    for (const name of names) await this.databases.remove(name);
  }

  private async readOrMake(): Promise<string> {
    const stored = (await this.secureStore.get(ENTRY)) || (await this.make());
    const bytes = base64.decode(stored);
    if (bytes.length !== LENGTH) throw new Error('The key of the databases is damaged.');
    return bytesToHex(bytes);
  }

  private async make(): Promise<string> {
    const locked = await this.databases.list(); // fails in a second tab: the first one may just make the key
    if (locked.length) throw new LostKeyError();
    const key = base64.encode(crypto.getRandomValues(new Uint8Array(LENGTH)));
    await this.secureStore.set(ENTRY, key);
    return key;
  }
}

import { bytesToHex } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import type { SecureStore } from '../../../platform/SecureStore.ts';
import type { SqlStore } from '../../../platform/SqlStore.ts';

const ENTRY = 'varlo_db_enc_key';
const LENGTH = 32;

/** The key of all databases on this device. Without it nothing in them can ever be read again. */
export class DBKeyManager {
  private key: Promise<string> | undefined;

  constructor(
    private readonly secureStore: SecureStore,
    private readonly databases: Pick<SqlStore, 'list'>,
  ) {}

  /** As databases take it: 64 hexadecimal digits. Made when there is none yet, and never because one cannot be read. */
  getKey(): Promise<string> {
    this.key ??= this.readOrMake().catch((error) => {
      this.key = undefined;
      throw error;
    });
    return this.key;
  }

  private async readOrMake(): Promise<string> {
    const stored = (await this.secureStore.get(ENTRY)) || (await this.make());
    const bytes = base64.decode(stored);
    if (bytes.length !== LENGTH) throw new Error('The key of the databases is damaged.');
    return bytesToHex(bytes);
  }

  private async make(): Promise<string> {
    await this.databases.list(); // fails in a second tab, which might otherwise replace the first one's new key
    const key = base64.encode(crypto.getRandomValues(new Uint8Array(LENGTH)));
    await this.secureStore.set(ENTRY, key);
    return key;
  }
}

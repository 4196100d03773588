import type { SecureStore } from '../SecureStore.ts';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

/**
 * Keeps secrets in IndexedDB, encrypted with a key that no script can read out. The browser keeps that key in the same
 * profile folder: whoever copies the folder can open everything.
 */
export class BrowserSecureStore implements SecureStore {
  async get(name: string): Promise<string | undefined> {
    const sealed = await request<Sealed | undefined>('values', 'readonly', (store) =>
      store.get(name),
    );
    if (!sealed) return undefined;
    const algorithm = { name: 'AES-GCM', iv: sealed.iv };
    const bytes = await crypto.subtle.decrypt(algorithm, await wrappingKey(), sealed.data);
    return new TextDecoder().decode(bytes);
  }

  async set(name: string, value: string): Promise<void> {
    const algorithm = { name: 'AES-GCM', iv: crypto.getRandomValues(new Uint8Array(12)) };
    const bytes = new TextEncoder().encode(value);
    const data = await crypto.subtle.encrypt(algorithm, await wrappingKey(), bytes);
    await request('values', 'readwrite', (store) => store.put({ iv: algorithm.iv, data }, name));
  }

  async remove(name: string): Promise<void> {
    await request('values', 'readwrite', (store) => store.delete(name));
  }
}

export async function wrappingKey(): Promise<CryptoKey> {
  const stored = await storedWrappingKey();
  if (stored) return stored;
  const algorithm = { name: 'AES-GCM', length: 256 };
  const made = await crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt']);
  // `add` fails when another tab was first: then its key stands.
  await request('keys', 'readwrite', (store) => store.add(made, 'wrapping')).catch(() => {});
  const key = await storedWrappingKey();
  if (!key) throw new Error('The browser keeps no keys for this page');
  return key;
}

function storedWrappingKey(): Promise<CryptoKey | undefined> {
  return request('keys', 'readonly', (store) => store.get('wrapping'));
}

/** Resolves when the transaction has ended, so that a success is on disk. */
async function request<Result>(
  storeName: 'keys' | 'values',
  mode: IDBTransactionMode,
  start: (store: IDBObjectStore) => IDBRequest,
): Promise<Result> {
  const database = await openDatabase();
  try {
    return await new Promise<Result>((resolve, reject) => {
      const transaction = database.transaction(storeName, mode, { durability: 'strict' });
      const started = start(transaction.objectStore(storeName));
      transaction.oncomplete = () => resolve(started.result);
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    database.close();
  }
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('secure-store', 1);
    opening.onupgradeneeded = () => {
      opening.result.createObjectStore('keys');
      opening.result.createObjectStore('values');
    };
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
}

import { browserHost } from '../../src/app/browserHost.ts';
import { DBISAR } from '../../src/chatcore/common/database/DBISAR.ts';
import { put, recordType, schemaOf } from '../../src/chatcore/common/database/recordType.ts';
import { coreSchema } from '../../src/chatcore/coreSchema.ts';
import { ChatSessionModelISAR } from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { AccountHelper } from '../../src/vl_common/login/account/AccountHelper.ts';
import { LoginType, newAccount } from '../../src/vl_common/login/account/AccountModel.ts';
import { initAccountDatabase } from '../../src/vl_common/login/account/initAccountDatabase.ts';
import {
  addOlder,
  addOlderMessages,
  createOlder,
  type OlderTableName,
  olderRows,
} from './olderDatabase.ts';

const Sent = recordType('Sent', 'id', { id: 'integer', text: 'text' });
const Received = recordType('Received', 'id', { id: 'integer', text: 'text' });
const AT_ONCE = 10;

const KEY = 'a1'.repeat(32);

async function openStorage() {
  const tables = [schemaOf(Sent), schemaOf(Received)];
  const host = browserHost();
  const file = await host.storage.open('tested', KEY, tables);
  const database = new DBISAR(file);
  const account = await initAccountDatabase(host.storage, { getKey: async () => KEY }, 'ann');
  return {
    save: (text: string) => database.saveToDB(Sent, { id: 0, text }),
    write: (text: string) => database.write(put(Sent, { id: 0, text })),
    texts: async () => (await database.find(Sent)).map(({ text }) => text),
    close: () => database.closeDatabase(),

    keepKey: (encryptedPrivKey: string) =>
      AccountHelper.save(account, { ...newAccount('ann', LoginType.nesc), encryptedPrivKey }),
    keptKey: async () => (await AccountHelper.load(account))?.encryptedPrivKey,

    async look() {
      const counts = await Promise.all([database.find(Sent), database.find(Received)]);
      const [check] = await file.read('PRAGMA integrity_check');
      return { counts: counts.map(({ length }) => length), state: check?.integrity_check };
    },

    /** A circle as an earlier version has left it. */
    async leaveOlder(circle: string): Promise<void> {
      const older = await host.storage.open(circle, KEY, []);
      const tables = Object.keys(olderRows) as OlderTableName[];
      await older.write([
        ...tables.flatMap((table) => [createOlder(table), addOlder(table, olderRows[table])]),
        addOlderMessages(3000, 30),
      ]);
      await older.close();
    },

    /** Returns how many milliseconds it took, and how many messages, chats and older tables there are. */
    async enter(circle: string) {
      const start = performance.now();
      const schema = [...coreSchema, schemaOf(ChatSessionModelISAR)];
      const { database } = await host.storage.openStorage(circle, KEY, schema);
      const duration = performance.now() - start;
      const counts = await database.read(`SELECT
        (SELECT count(*) FROM MessageDBISAR) AS messages,
        (SELECT count(*) FROM ChatSessionModelISAR) AS chats,
        (SELECT count(*) FROM sqlite_master WHERE name GLOB '*DB' AND name <> 'ZapsDB') AS older`);
      await database.close();
      return { duration, counts };
    },

    /** Says after each transaction how much there is in both collections. */
    async writeOn(text: string): Promise<never> {
      const records = Array.from({ length: AT_ONCE }, () => ({ id: 0, text }));
      for (let total = (await database.find(Sent)).length + AT_ONCE; ; total += AT_ONCE) {
        await database.write(put(Sent, ...records), put(Received, ...records));
        console.log(`written ${total}`);
      }
    },
  };
}

export type OpenStorage = typeof openStorage;

Object.assign(globalThis, { openStorage });

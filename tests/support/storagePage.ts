import { browserHost } from '../../src/app/browserHost.ts';
import { DBISAR } from '../../src/chatcore/common/database/DBISAR.ts';
import { put, recordType, schemaOf } from '../../src/chatcore/common/database/recordType.ts';

const Sent = recordType('Sent', 'id', { id: 'integer', text: 'text' });
const Received = recordType('Received', 'id', { id: 'integer', text: 'text' });
const AT_ONCE = 10;

async function openStorage() {
  const tables = [schemaOf(Sent), schemaOf(Received)];
  const file = await browserHost().storage.open('tested', 'a1'.repeat(32), tables);
  const database = new DBISAR(file);
  return {
    save: (text: string) => database.saveToDB(Sent, { id: 0, text }),
    write: (text: string) => database.write(put(Sent, { id: 0, text })),
    texts: async () => (await database.find(Sent)).map(({ text }) => text),
    close: () => database.closeDatabase(),

    async look() {
      const counts = await Promise.all([database.find(Sent), database.find(Received)]);
      const [check] = await file.read('PRAGMA integrity_check');
      return { counts: counts.map(({ length }) => length), state: check?.integrity_check };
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

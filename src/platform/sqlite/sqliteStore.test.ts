import { expect, test } from 'vitest';
import { sqliteStore } from './sqliteStore.ts';

const KEY = 'a1'.repeat(32);
const OTHER_KEY = 'b2'.repeat(32);
const PEOPLE = {
  name: 'person',
  columns: { id: 'INTEGER PRIMARY KEY', name: 'TEXT' },
  indexes: [{ columns: ['name'], isUnique: true }],
};

async function openStore() {
  const store = await sqliteStore('');
  const open = async (key = KEY, table = PEOPLE) => {
    const database = await store.open('people', key, [table]);
    const add = (...names: string[]) => ({
      table: 'person',
      sql: 'INSERT INTO person (name) VALUES (?)',
      rows: names.map((name) => [name]),
    });
    const names = async () =>
      (await database.read('SELECT name FROM person ORDER BY id')).map(({ name }) => name);
    return { database, add, names };
  };
  return { store, open };
}

test('a transaction is written whole or not at all', async () => {
  const { open } = await openStore();
  const { database, add, names } = await open();
  await database.write([add('Ann', 'Bob')]);
  await expect(database.write([add('Cid'), add('Ann')])).rejects.toThrow('UNIQUE');
  expect(await names()).toEqual(['Ann', 'Bob']);
});

test('only the right key opens a database, and a wrong one harms nothing', async () => {
  const { open } = await openStore();
  const { database, add, names } = await open();
  await database.write([add('Ann')]);
  await expect(open(OTHER_KEY)).rejects.toThrow('key does not fit');
  expect(await names()).toEqual(['Ann']);
  await database.close();
  await expect(names()).rejects.toThrow('closed');
  await expect(open(OTHER_KEY)).rejects.toThrow('key does not fit');
  await expect(open('')).rejects.toThrow('64 lower-case hex digits');
  expect(await (await open()).names()).toEqual(['Ann']);
});

test('whoever opens a database again takes it over, with what has come to its tables', async () => {
  const { open } = await openStore();
  const first = await open();
  await first.database.write([first.add('Ann')]);
  const withAge = {
    ...PEOPLE,
    columns: { ...PEOPLE.columns, age: 'INTEGER NOT NULL DEFAULT 7' },
    indexes: [...PEOPLE.indexes, { columns: ['age'], isUnique: false }],
  };
  const second = await open(KEY, withAge);
  await expect(first.names()).rejects.toThrow('closed');
  await expect(first.database.close()).rejects.toThrow('closed');
  const people = 'SELECT name, age FROM person INDEXED BY person_age WHERE age > 0';
  expect(await second.database.read(people)).toEqual([{ name: 'Ann', age: 7 }]);
});

test('a removed database is gone, and an open one is not removed', async () => {
  const { store, open } = await openStore();
  const { database, add } = await open();
  await database.write([add('Ann')]);
  await expect(store.remove('people')).rejects.toThrow('Close the database');
  await database.close();
  await store.remove('people');
  expect(await store.list()).toEqual([]);
  expect(await (await open(OTHER_KEY)).names()).toEqual([]);
});

import { expect, test } from 'vitest';
import { sqliteStore } from './sqliteStore.ts';

const KEY = 'a1'.repeat(32);
const OTHER_KEY = 'b2'.repeat(32);
const SCHEMA = ['CREATE TABLE IF NOT EXISTS person (id INTEGER PRIMARY KEY, name TEXT UNIQUE)'];
const ADD = 'INSERT INTO person (name) VALUES (?)';

async function openStore() {
  const store = await sqliteStore('');
  await store.open('people', KEY, SCHEMA);
  const names = async () =>
    (await store.read('people', 'SELECT name FROM person ORDER BY id')).map(({ name }) => name);
  return { store, names };
}

test('a transaction is written whole or not at all', async () => {
  const { store, names } = await openStore();
  await store.write('people', [{ sql: ADD, rows: [['Ann'], ['Bob']] }]);
  const secondFails = [
    { sql: ADD, rows: [['Cid']] },
    { sql: ADD, rows: [['Ann']] },
  ];
  await expect(store.write('people', secondFails)).rejects.toThrow('UNIQUE');
  expect(await names()).toEqual(['Ann', 'Bob']);
});

test('only the right key opens a database, and a wrong one harms nothing', async () => {
  const { store, names } = await openStore();
  await store.write('people', [{ sql: ADD, rows: [['Ann']] }]);
  await store.close('people');
  await expect(store.read('people', 'SELECT 1')).rejects.toThrow('not open');
  await expect(store.open('people', OTHER_KEY, SCHEMA)).rejects.toThrow('Wrong key');
  await expect(store.open('people', '', SCHEMA)).rejects.toThrow('64 lower-case hex digits');
  await store.open('people', KEY, SCHEMA);
  expect(await names()).toEqual(['Ann']);
});

test('a removed database is gone, and an open one is not removed', async () => {
  const { store, names } = await openStore();
  await store.write('people', [{ sql: ADD, rows: [['Ann']] }]);
  await expect(store.remove('people')).rejects.toThrow('Close the database');
  await store.close('people');
  await store.remove('people');
  expect(await store.list()).toEqual([]);
  await store.open('people', OTHER_KEY, SCHEMA);
  expect(await names()).toEqual([]);
});

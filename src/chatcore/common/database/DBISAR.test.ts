import { expect, test } from 'vitest';
import { sqliteStore } from '../../../platform/sqliteStore.ts';
import { DBISAR } from './DBISAR.ts';
import { put, type RecordWith, recordType, remove, schemaOf } from './recordType.ts';

const Person = recordType(
  'Person',
  'name',
  {
    name: 'text',
    email: 'text?',
    age: 'integer',
    height: 'real?',
    isFriend: 'truth',
    nicknames: 'texts',
    photo: 'bytes?',
  },
  { indexes: [['isFriend', 'age']], alsoUnique: ['email'] },
);
type Person = RecordWith<typeof Person.fields>;
const Note = recordType('Note', 'id', { id: 'integer', text: 'text' });

const ann: Person = { name: 'Ann', age: 30, isFriend: true, nicknames: ['A', 'Annie'] };

async function openDatabase() {
  const store = await sqliteStore('');
  const tables = [schemaOf(Person), schemaOf(Note)];
  return new DBISAR(await store.open('records', 'a1'.repeat(32), tables));
}

test('records come back as they were saved', async () => {
  const database = await openDatabase();
  const full = { ...ann, email: 'ann@x', height: 1.7, photo: Uint8Array.of(1, 2) };
  const large = { ...ann, name: 'Bob', age: 2 ** 60, isFriend: false };
  database.saveToDB(Person, full);
  database.saveToDB(Person, large);
  expect(await database.find(Person, 'ORDER BY age')).toEqual([full, large]);
});

test('a record replaces those with the same key or another unique field', async () => {
  const database = await openDatabase();
  const people = [
    { ...ann, email: 'ann@x' },
    { ...ann, name: 'Bob', email: 'bob@x' },
    { ...ann, name: 'Cid' },
    { ...ann, email: 'bob@x' },
  ];
  await database.write(put(Person, ...people));
  const found = await database.find(Person, 'ORDER BY id');
  expect(found.map(({ name, email }) => [name, email])).toEqual([
    ['Ann', 'bob@x'],
    ['Cid', undefined],
  ]);
});

test('records without a key of their own are numbered, and no number is used twice', async () => {
  const database = await openDatabase();
  const note = (id: number, text: string) => ({ id, text });
  await database.write(put(Note, note(0, 'a'), note(0, 'b'), note(1, 'c')));
  await database.write(remove(Note, 'WHERE id = ?', [2]), put(Note, note(0, 'd')));
  expect(await database.find(Note)).toEqual([note(1, 'c'), note(3, 'd')]);
});

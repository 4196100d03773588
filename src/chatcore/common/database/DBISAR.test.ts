import { afterEach, expect, test, vi } from 'vitest';
import { DiskFullError } from '../../../platform/SqlStore.ts';
import { SqliteDatabase } from '../../../platform/sqlite/SqliteDatabase.ts';
import { sqliteStore } from '../../../platform/sqlite/sqliteStore.ts';
import { LostWorkerError } from '../../../platform/threads/WorkerThread.ts';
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
const Entry = recordType('Entry', 'key', { key: 'text', text: 'text' });

const ann: Person = { name: 'Ann', age: 30, isFriend: true, nicknames: ['A', 'Annie'] };

const person = (name: string, age: number): Person => ({ ...ann, name, age });

async function openDatabase() {
  const store = await sqliteStore('');
  const open = () =>
    store.open('records', 'a1'.repeat(32), [schemaOf(Person), schemaOf(Note), schemaOf(Entry)]);
  const disk = await open();
  const write = vi.spyOn(disk, 'write');
  const ages = async (database: DBISAR) =>
    Object.fromEntries((await database.find(Person)).map(({ name, age }) => [name, age]));
  return { open, disk, write, ages, database: new DBISAR(disk) };
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('records come back as they were saved', async () => {
  const { database } = await openDatabase();
  const full = { ...ann, email: 'ann@x', height: 0.1 + 1.6, photo: Uint8Array.of(1, 2) };
  const large = { ...ann, name: 'Bob', age: 2 ** 60, isFriend: false };
  database.saveToDB(Person, full);
  database.saveToDB(Person, large);
  expect(await database.find(Person, 'ORDER BY age')).toEqual([full, large]);
});

test('a text is not cut where somebody has put a zero character', async () => {
  const { database } = await openDatabase();
  database.saveToDB(Note, { id: 0, text: 'Come \0at eight' });
  expect(await database.find(Note)).toEqual([{ id: 1, text: 'Come at eight' }]);
});

test('a record replaces those with the same key or another unique field', async () => {
  const { database } = await openDatabase();
  const people = [
    { ...ann, email: 'ann@x' },
    { ...ann, name: 'Bob', email: 'bob@x' },
    { ...ann, name: 'Cid' },
    { ...ann, email: 'bob@x' },
  ];
  await database.write(put(Person, ...people));
  const found = await database.find(Person, 'ORDER BY name');
  expect(found.map(({ name, email }) => [name, email])).toEqual([
    ['Ann', 'bob@x'],
    ['Cid', undefined],
  ]);
});

test('a changed record keeps its place', async () => {
  const { database } = await openDatabase();
  const row = (key: string, text: string) => ({ key, text });
  await database.write(put(Entry, row('a', '1'), row('b', '1')));
  await database.write(put(Entry, row('a', '2')));
  expect(await database.find(Entry, 'ORDER BY id')).toEqual([row('a', '2'), row('b', '1')]);
});

test('records without a key of their own are numbered, and no number is used twice', async () => {
  const { database } = await openDatabase();
  const note = (id: number, text: string) => ({ id, text });
  await database.write(put(Note, note(0, 'a'), note(0, 'b'), note(1, 'c')));
  await database.write(remove(Note, 'WHERE id = ?', [2]), put(Note, note(0, 'd')));
  expect(await database.find(Note)).toEqual([note(1, 'c'), note(3, 'd')]);
});

test('what has been saved for a tenth of a second outlives the app, and a burst is one transaction', async () => {
  vi.useFakeTimers();
  const { database, write } = await openDatabase();
  for (let i = 0; i < 100; i++) database.saveToDB(Person, person(`${i}`, i));
  expect(database.getBuffers(Person)).toHaveLength(100);
  await vi.advanceTimersByTimeAsync(99);
  expect(write).toHaveBeenCalledOnce();
  expect(database.getBuffers(Person)).toEqual([]);
});

test('notes come rarely, and with what is saved meanwhile', async () => {
  vi.useFakeTimers();
  const { database, write } = await openDatabase();
  for (let time = 0; time < 990; time += 10) {
    database.noteInDB(Person, person('Ann', time));
    await vi.advanceTimersByTimeAsync(10);
  }
  expect(write).not.toHaveBeenCalled();
  database.saveToDB(Person, person('Bob', 1));
  await vi.advanceTimersByTimeAsync(99);
  expect(write).toHaveBeenCalledOnce();
  expect(database.getBuffers(Person)).toEqual([]);
});

test('what was called first is on disk first', async () => {
  const { database, ages } = await openDatabase();
  database.saveToDB(Person, person('Ann', 1));
  database.saveToDB(Person, person('Bob', 1));
  database.saveToDB(Person, person('Cid', 1));
  const written = database.write(
    put(Person, person('Ann', 2)),
    remove(Person, "WHERE name = 'Bob'"),
  );
  database.saveToDB(Person, person('Cid', 2));
  const found = ages(database);
  database.saveToDB(Person, person('Ann', 3));
  await written;
  expect(await found).toEqual({ Ann: 2, Cid: 2 });
  expect(await ages(database)).toEqual({ Ann: 3, Cid: 2 });
});

test('a read waits for nothing that it could not find', async () => {
  const { database, write } = await openDatabase();
  database.saveToDB(Note, { id: 0, text: 'hello' });
  await database.find(Person);
  expect(write).not.toHaveBeenCalled();
  expect(await database.find(Person, 'WHERE name NOT IN (SELECT text FROM Note)')).toEqual([]);
  expect(write).toHaveBeenCalledTimes(1);
});

test('whoever reads what has just been saved does not wait for the disk', async () => {
  const { database, disk, write, ages } = await openDatabase();
  write.mockImplementation(async (...values) => {
    await SqliteDatabase.prototype.write.apply(disk, values);
    return new Promise(() => {});
  });
  database.saveToDB(Person, person('Ann', 1));
  expect(await ages(database)).toEqual({ Ann: 1 });
});

test("somebody else's transaction comes after older copies of its records", async () => {
  const { database, disk, ages } = await openDatabase();
  database.saveToDB(Person, person('Ann', 1));
  await disk.write(await database.alongside(put(Person, person('Ann', 2))));
  expect(await ages(database)).toEqual({ Ann: 2 });
});

test('with a full disk everything saved is still found, and is written when there is space', async () => {
  vi.useFakeTimers();
  const { database, disk, write, ages } = await openDatabase();
  await database.write(put(Person, person('Ann', 1), person('Bob', 1)));
  write.mockRejectedValue(new DiskFullError());
  database.saveToDB(Person, person('Ann', 2));
  database.saveToDB(Person, person('Cid', 2));
  expect(await ages(database)).toEqual({ Ann: 2, Bob: 1, Cid: 2 });
  expect(database.failure.value?.name).toBe('DiskFullError');
  await expect(database.write(remove(Person, ''))).rejects.toThrow('no space left');
  database.saveToDB(Person, person('Ann', 3));
  write.mockRestore();
  await vi.advanceTimersByTimeAsync(5000);
  expect(database.failure.value).toBeUndefined();
  expect(await disk.read('SELECT name, age FROM Person ORDER BY name')).toEqual([
    { name: 'Ann', age: 3 },
    { name: 'Bob', age: 1 },
    { name: 'Cid', age: 2 },
  ]);
});

test('one record that cannot be written does not hold up the others', async () => {
  const { database, ages } = await openDatabase();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const broken = { ...person('Eve', 0), age: {} } as unknown as Person;
  for (const one of [person('Ann', 1), person('Bob', 2), broken, person('Cid', 3)]) {
    database.saveToDB(Person, one);
  }
  expect(await ages(database)).toEqual({ Ann: 1, Bob: 2, Cid: 3 });
  expect(log.mock.calls).toEqual([['A Person could not be saved: Eve.', expect.any(String)]]);
});

test('closing writes what waits, and nothing is saved afterwards', async () => {
  const { database, open, ages } = await openDatabase();
  database.saveToDB(Person, person('Ann', 1));
  const closed = database.closeDatabase();
  expect(() => database.saveToDB(Person, person('Ann', 2))).toThrow('Too late');
  await closed;
  await expect(ages(database)).rejects.toThrow('closed');
  expect(await ages(new DBISAR(await open()))).toEqual({ Ann: 1 });
});

test('what waits outlives a worker that breaks down while the user leaves', async () => {
  const { database, write, open, ages } = await openDatabase();
  database.saveToDB(Person, person('Ann', 1));
  write.mockRejectedValueOnce(new LostWorkerError('lost'));
  await database.closeDatabase();
  expect(await ages(new DBISAR(await open()))).toEqual({ Ann: 1 });
});

test('who watches a collection hears of it after each change', async () => {
  const { database, disk } = await openDatabase();
  const people: number[] = [];
  const stop = database.watch(Person, async () => {
    people.push((await disk.read('SELECT * FROM Person')).length);
  });
  await database.write(put(Person, person('Ann', 1), person('Bob', 1)));
  await database.write(put(Note, { id: 0, text: 'a' }));
  await disk.write([remove(Person, "WHERE name = 'Ann'")]);
  stop();
  await database.write(remove(Person, ''));
  expect(people).toEqual([2, 1]);
});

import { expect, test, vi } from 'vitest';
import { sqliteStore } from '../../../platform/sqlite/sqliteStore.ts';
import { openCircleStorage } from './CircleStorage.ts';

vi.mock('../../../mls/worker/initNostrMls.ts', () => ({
  engineTables: [],
  initNostrMls: () => Promise.reject(new Error('offline')),
}));

test('a circle whose group engine does not start leaves no open database', async () => {
  const store = await sqliteStore('');
  const opening = openCircleStorage(store, 'family', 'a1'.repeat(32), []);
  await expect(opening).rejects.toThrow('offline');
  await store.remove('family');
  expect(await store.list()).toEqual([]);
});

import { expect, test } from 'vitest';
import { BrowserSecureStore, wrappingKey } from './BrowserSecureStore.ts';

test('secrets come back until they are removed; their key cannot be read out', async () => {
  const store = new BrowserSecureStore();
  await Promise.all([store.set('a', 'one'), store.set('b', 'two')]);
  const read = () => Promise.all(['a', 'b', 'c'].map((name) => store.get(name)));
  expect(await read()).toEqual(['one', 'two', undefined]);
  await store.remove('a');
  expect(await read()).toEqual([undefined, 'two', undefined]);
  await expect(crypto.subtle.exportKey('raw', await wrappingKey())).rejects.toThrow();
});

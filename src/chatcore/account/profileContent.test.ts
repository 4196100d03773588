import { expect, test } from 'vitest';
import { profileContent } from './profileContent.ts';

test('a profile that nests more deeply than anybody can write still has its name', () => {
  const deep = '['.repeat(20_000) + ']'.repeat(20_000);
  const profile = profileContent.read(`{"name":"Bob","more":${deep}}`, 'ab'.repeat(32));
  expect(profile).toMatchObject({ name: 'Bob', otherField: '{}' });
});

import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';

test('a profile reaches whoever meets its owner', async ({ ann, bob }) => {
  const profile = { name: 'Bob', about: 'Sails', lnurl: 'bob@example.org' };
  expect(await bob.core.account.profile.updateProfile(profile)).toMatchObject(profile);
  const { account } = ann.core;
  await account.getUserInfo(bob.signer.publicKey);
  const notifier = account.getUserNotifier(bob.signer.publicKey);
  await expect.poll(() => notifier.value).toMatchObject(profile);
});

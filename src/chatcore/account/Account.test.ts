import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';

test('what is known about somebody outlives the stay', async ({ ann, bob, peers }) => {
  const { publicKey } = bob.signer;
  const before = await ann.core.account.getUserInfo(publicKey);
  expect(before?.name).toMatch(/^npub1.:.{6}$/);
  await ann.core.account.saveUserToDB(publicKey, { nickName: 'Bobby' });
  await ann.enterCircle(peers.relayUrl);
  const notifier = ann.core.account.getUserNotifier(publicKey);
  await expect.poll(() => notifier.value.nickName).toBe('Bobby');
});

import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KeyPackageSelectionDialog } from './KeyPackageSelectionDialog.tsx';

const keyPackage = (encodedKeyPackage: string, client: string, relays: string[]) => ({
  encodedKeyPackage,
  client,
  relays,
  pubkey: '',
  createTime: new Date(2025, 2, 7).getTime() / 1000,
  mlsProtocolVersion: '1.0',
  ciphersuite: '1',
  extensions: [],
  eventId: '',
});

test('people choose in which of the other apps a chat is to arrive', async () => {
  const { overlays } = await showWidget(null);
  const bob = new ValueNotifier({ ...newUser('b'.repeat(64)), name: 'Bob' });
  const candidates = [keyPackage('a', 'One', ['wss://a']), keyPackage('b', '', [])];
  const ask = () => KeyPackageSelectionDialog.show(overlays, bob, candidates);

  const chosen = ask();
  await expect.element(page.getByText('Chat keys: 2')).toBeVisible();
  await expect.element(page.getByText('Created: 2025-03-07 • Relays: 1')).toBeVisible();
  await page.getByText('Unknown app').click();
  await page.getByRole('button', { name: 'Continue' }).click();
  expect(await chosen).toBe('b');

  const cancelled = ask();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await cancelled).toBeUndefined();
});

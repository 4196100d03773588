import { expect, vi } from 'vitest';
import { localOperator } from '../../../dev/localOperator.ts';
import { test } from '../../../tests/clients/clients.ts';
import { Person } from '../../../tests/clients/Person.ts';

test('a new name is published with the first circle, and its picture when that can be', async ({
  peers,
  bob,
}) => {
  const ann = await Person.signUp(localOperator(peers));
  const { login, newProfile } = ann.client;
  const avatar = new File(['a photo'], 'avatar_1.png', { type: 'image/png' });
  await newProfile.keep(login.currentPubkey, { name: 'Ann', avatar });
  const profile = () => bob.core.account.profile.reloadProfileFromRelay(login.currentPubkey);

  const failing = vi.spyOn(ann.client, 'filesOf').mockImplementation(() => {
    throw new Error('No file server answers');
  });
  await ann.enterCircle(peers.relayUrl);
  await vi.waitFor(async () => expect(await profile()).toMatchObject({ name: 'Ann', picture: '' }));

  await vi.waitFor(() => expect(failing).toHaveBeenCalled());
  failing.mockRestore();
  await ann.leaveCircle();
  await ann.enterCircle(peers.relayUrl);
  const picture = expect.stringMatching(/^http.*\.png/);
  await vi.waitFor(async () => expect(await profile()).toMatchObject({ name: 'Ann', picture }));
  await ann.leaveCircle();
});

import { expect } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { Nip19 } from '../../../nostr/codecs/identifiers/Nip19.ts';
import { CircleApi } from './CircleApi.ts';

test('a hosted circle from the first invitation to its end', async ({ ann, bob, peers }) => {
  const { invitationCode } = peers.tenants.create('family', { name: 'Family' });
  const join = async ({ signer, client }: typeof ann, code: string) =>
    new CircleApi(signer, client.needs).joinWithInvitationCode(code);
  const { relayUrl } = await join(ann, invitationCode);
  await ann.enterCircle(relayUrl);
  const { accountCircle, circleMembers } = ann.core;

  const code = await circleMembers.resetInvitationCode();
  await expect(join(bob, invitationCode)).rejects.toThrow('INVITATION_NOT_FOUND');
  expect(await join(bob, code)).toMatchObject({ relayUrl, tenantId: 'family', role: 'member' });
  expect(await circleMembers.generateInvitationCode()).toBe(code);

  await circleMembers.updateTenant('Home');
  const info = await circleMembers.getTenantInfoForRelay();
  const members = [ann.signer.publicKey, bob.signer.publicKey];
  expect(info).toMatchObject({ name: 'Home', tenantAdminPubkey: members[0], currentMembers: 2 });
  const lists = await Promise.all([circleMembers.listMembers(), circleMembers.listMembers()]);
  expect(lists).toEqual([members, members]);

  const api = new CircleApi(ann.signer, ann.client.needs);
  const storage = await api.getS3Credentials(info.tenantId);
  await accountCircle.saveTenantInfoToCircleDB(info);
  expect(await accountCircle.saveS3ConfigToCircleDB(storage)).toBe(true);
  expect(await accountCircle.loadS3ConfigFromCircleDB()).toEqual(storage);
  expect(await accountCircle.getCircle()).toMatchObject({
    tenantName: 'Home',
    memberPubkeys: members,
  });

  await bob.enterCircle(relayUrl);
  await expect(bob.core.circleMembers.updateTenant('Mine')).rejects.toThrow('administrator');
  await expect(circleMembers.removeMember('bob')).rejects.toThrow('Invalid pubkey format');
  await circleMembers.removeMember(Nip19.encodePubkey(bob.signer.publicKey));
  await expect(bob.core.circleMembers.listMembers()).rejects.toThrow('not a member');

  await circleMembers.deleteTenant();
  await expect(circleMembers.getTenantInfoForRelay()).rejects.toThrow('TENANT_NOT_FOUND');
});

test('what is chosen for a circle outlives the stay', async ({ ann, peers }) => {
  const { circleConfig } = ann.core;
  expect(circleConfig.current.value.allowSendNotification).toBeUndefined();
  circleConfig.saveConfig({ allowSendNotification: false });
  circleConfig.saveConfig({ selectedFileServerUrl: 'https://files.example' });
  await ann.enterCircle(peers.relayUrl);
  expect(ann.core.circleConfig.current.value).toMatchObject({
    selectedFileServerUrl: 'https://files.example',
    allowSendNotification: false,
  });
});

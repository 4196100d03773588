import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { appOf } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { eventually } from '../../../tests/support/eventually.ts';
import { MadeUpPushKit } from '../../../tests/support/MadeUpPushKit.ts';
import { MadeUpPushService } from '../../../tests/support/MadeUpPushService.ts';
import { KnUserPushNotificationManager } from './KnUserPushNotificationManager.ts';

function newPhone(person: Person) {
  const service = new MadeUpPushService();
  Object.assign(person.client.host, { pushService: service });
  const kit = new MadeUpPushKit();
  return { kit, service, settings: () => new KnUserPushNotificationManager(appOf(person), kit) };
}

test('a phone is woken from login to logout, and its service never has the key', async ({
  ann,
  peers,
}) => {
  const phone = newPhone(ann);
  const settings = phone.settings();
  const { publicKey } = ann.signer;
  const start = `start ${peers.relayUrl} ${publicKey}`;
  expect(settings.receive?.value).toBe(false);
  await eventually(() => expect(settings.receive?.value).toBe(true));
  expect(phone.service.log).toEqual([start]);
  const tags = [
    ['relay', peers.relayUrl],
    ['challenge', 'Who are you?'],
  ];
  expect(phone.service.answer).toEqual([
    'AUTH',
    expect.objectContaining({ kind: 22242, pubkey: publicKey, tags }),
  ]);
  await settings.setAllowReceiveNotification(false);
  expect(settings.receive?.value).toBe(false);
  await settings.setAllowReceiveNotification(true);
  expect(settings.receive?.value).toBe(true);
  await ann.client.login.logoutAccount();
  expect(phone.service.log).toEqual([start, 'stop', start, 'stop']);
});

test('the switch stays off when the push relay refuses, and when people do', async ({ ann }) => {
  const phone = newPhone(ann);
  phone.kit.permission = 'denied';
  const settings = phone.settings();
  await settings.setAllowReceiveNotification(true);
  expect(settings.receive?.value).toBe(false);

  phone.kit.permission = 'granted';
  const { notifications } = ann.core;
  const refusal = { eventId: '', status: false, message: 'blocked: too many' };
  vi.spyOn(notifications, 'updateNotificationDeviceId').mockResolvedValueOnce(refusal);
  await expect(settings.setAllowReceiveNotification(true)).rejects.toThrow('blocked');
  expect(settings.receive?.value).toBe(false);
  expect(phone.service.log).toEqual([]);
  expect(ann.core.circleConfig.current.value.allowReceiveNotification).toBeUndefined();
});

test('whoever allows notices reads that nothing wakes the app, where that is so', async ({
  ann,
}) => {
  const kit = new MadeUpPushKit();
  for (const pushService of [new MadeUpPushService(), undefined]) {
    Object.assign(ann.client.host, { pushService });
    const app = appOf(ann);
    new KnUserPushNotificationManager(app, kit).decided();
    expect(app.overlays.shown.value).toHaveLength(pushService ? 0 : 1);
  }
});

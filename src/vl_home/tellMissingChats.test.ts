import { expect, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { appOf } from '../../tests/clients/openChat.ts';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import { tellMissingChats } from './tellMissingChats.ts';

const nameless = 'whoever logs in with a key sees %j, where the relay has the name “%s”';
test.for([
  [['name', 'link'], ''],
  [['link'], 'Ann'],
] as const)(nameless, async ([expected, name], { ann }) => {
  const { profile } = ann.core.account;
  if (name) await profile.updateProfile({ name });
  const app = appOf(ann);
  const steps: string[] = [];
  await app.modules.registerFeatureModule('vl_usercenter', {
    NicknameSettingsPage: async () => void steps.push('name'),
    QRCodeDisplayPage: async () => void steps.push('link'),
    FileServerPage: async () => {},
    settingSliderBuilder: () => null,
  });
  vi.spyOn(KnAlertDialog, 'show').mockImplementation(async () => {
    await profile.published.publishRest(); // people read for a while
    return 'link';
  });
  chatsElsewhere.note(ann.client);
  tellMissingChats(app);
  await vi.waitFor(() => expect(steps).toEqual(expected));
});

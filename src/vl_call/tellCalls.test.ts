import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../tests/clients/clients.ts';
import { startGroup } from '../../tests/clients/groups.ts';
import { appOf } from '../../tests/clients/openChat.ts';
import { eventually } from '../../tests/support/eventually.ts';
import { MadeUpLines } from '../../tests/support/MadeUpLines.ts';
import { MadeUpPushKit } from '../../tests/support/MadeUpPushKit.ts';
import { KnPushIntegration } from '../vl_common/push/KnPushIntegration.ts';
import { CallManager } from './CallManager.ts';
import { tellCalls } from './tellCalls.ts';

test('whoever looks at something else reads who calls, also in a muted chat, until it rings no more', async ({
  ann,
  bob,
}) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  await bob.core.account.saveUserToDB(ann.signer.publicKey, { name: 'Ann' });
  bob.core.groups.muteGroup(privateGroupId);
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' });
  vi.stubGlobal('document', page);
  onTestFinished(() => void vi.unstubAllGlobals());
  const kit = new MadeUpPushKit();
  const app = appOf(bob);
  vi.spyOn(app.localized, 'text').mockImplementation((key) => key);
  const calls = new CallManager(bob.client, new MadeUpLines().openLine);
  tellCalls(calls, new KnPushIntegration(app, kit, { allowReceiveNotification: true }), app);

  const phone = new CallManager(ann.client, new MadeUpLines().openLine);
  await phone.startCall('audio', privateGroupId, bob.signer.publicKey);
  const notice = ['Ann', 'vl_chat.call_invites_you_to_voice_call'];
  await eventually(() => expect(kit.texts).toEqual([notice]));
  phone.current.value?.hangUp();
  await eventually(() => expect(kit.texts).toEqual([]));

  // It rings already when they put the app aside.
  page.visibilityState = 'visible';
  await phone.startCall('video', privateGroupId, bob.signer.publicKey);
  await eventually(() => expect(calls.current.value?.state.value).toBe('ringing'));
  expect(kit.texts).toEqual([]);
  page.visibilityState = 'hidden';
  page.dispatchEvent(new Event('visibilitychange'));
  const videoNotice = ['Ann', 'vl_chat.call_invites_you_to_video_call'];
  await eventually(() => expect(kit.texts).toEqual([videoNotice]));
});

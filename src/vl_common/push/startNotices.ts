import type { VLApp } from '../VLApp.ts';
import { askForNotices } from './askForNotices.ts';
import { CALL_THREAD, KnPushIntegration } from './KnPushIntegration.ts';
import { KnUserPushNotificationManager } from './KnUserPushNotificationManager.ts';
import { openTappedChat } from './openTappedChat.ts';

/** Starts notices of new messages and calls. Returns nothing where the device has no notices. */
export async function startNotices(app: VLApp): Promise<KnPushIntegration | undefined> {
  const { hub, host, login } = app.client;
  const kit = await host.openPushKit?.();
  const settings = new KnUserPushNotificationManager(app, kit);
  if (settings.send || settings.receive) hub.notifications = settings;
  if (!kit) return undefined;
  askForNotices(app, kit, () => settings.decided());
  kit.onTap((chatId) => {
    if (!login.state.value.account) return false;
    // A call that rings is on the screen already.
    if (chatId !== CALL_THREAD) openTappedChat(chatId, app).catch(console.error);
    return true;
  });
  return new KnPushIntegration(app, kit, settings);
}

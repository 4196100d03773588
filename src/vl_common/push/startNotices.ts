import type { VLApp } from '../VLApp.ts';
import { askForNotices } from './askForNotices.ts';
import { KnPushIntegration } from './KnPushIntegration.ts';
import { KnUserPushNotificationManager } from './KnUserPushNotificationManager.ts';
import { openTappedChat } from './openTappedChat.ts';

/** From now on people hear of what comes while they look at something else. */
export async function startNotices(app: VLApp): Promise<void> {
  const { hub, host, login } = app.client;
  const kit = await host.openPushKit?.();
  if (!kit) return;
  const settings = new KnUserPushNotificationManager(app, kit);
  hub.notifications = settings;
  new KnPushIntegration(app, kit, settings);
  askForNotices(app, kit, () => settings.checkAndUpdatePermissionStatus());
  kit.onTap((chatId) => {
    if (!login.state.value.account) return false;
    openTappedChat(chatId, app).catch(console.error);
    return true;
  });
}

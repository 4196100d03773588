import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { VLApp } from '../VLApp.ts';

/**
 * Asks a public relay for somebody's newest profile, when the user agrees. Returns whether the relay could be reached, and
 * nothing when the user does not want it.
 */
export const ProfileRefreshUtils = {
  showProfileRefreshDialog(app: VLApp): Promise<boolean | undefined> {
    const { text } = app.localized;
    return refresh(app, app.client.login.currentPubkey, {
      title: text('vl_usercenter.refresh_profile'),
      content: text('vl_usercenter.refresh_profile_from_relay_confirm'),
    });
  },

  showUserProfileRefreshDialog(app: VLApp, pubkey: string): Promise<boolean | undefined> {
    const { text } = app.localized;
    return refresh(app, pubkey, {
      title: text('vl_usercenter.refresh_user_profile'),
      content: text('vl_usercenter.refresh_user_profile_from_relay_confirm'),
    });
  },
};

async function refresh(
  { client, localized, overlays }: VLApp,
  pubkey: string,
  question: { title: string; content: string },
): Promise<boolean | undefined> {
  const { text } = localized;
  const confirmText = text('vl_usercenter.update_profile');
  const isWanted = await KnAlertDialog.confirm(overlays, { ...question, confirmText });
  const { core } = client.login.state.value;
  if (!isWanted || !core) return undefined;
  const relay = client.needs.operator.endpoints.publicRelay.address;
  const isConnected = await VLLoading.during(overlays, () =>
    core.account.profile.reloadProfileFromElsewhere(pubkey, relay),
  );
  const outcome = isConnected
    ? text('vl_usercenter.refresh_profile_success')
    : text('vl_usercenter.relay_connection_failed', { relay });
  CommonToast.show(overlays, outcome);
  return isConnected;
}

import { Failure } from '../../platform/Failure.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { mentionUnsent } from '../../vl_common/utils/mentionUnsent.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { KeyAdvice } from '../../vl_common/widgets/KeyAdvice.tsx';

/** Asks the user, then logs out. */
export async function confirmLogout(app: VLApp) {
  const { client, localized, navigator, overlays } = app;
  const { text } = localized;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text('vl_usercenter.warn_title'),
    content: (
      <KeyAdvice
        withKey={await mentionUnsent(app, text('vl_usercenter.sign_out_dialog_content'))}
        withSigner={await mentionUnsent(app, text('vl_usercenter.sign_out_dialog_content_signer'))}
      />
    ),
    confirmText: text('vl_usercenter.Logout'),
    isDestructive: true,
  });
  if (!isSure) return;
  await VLLoading.during(overlays, () => client.login.logoutAccount());
  await navigator.popToRoot();
}

/** Asks the user, then deletes the account. Fails when some of its data stays on the device. */
export async function confirmDeleteAccount({ client, localized, navigator, overlays }: VLApp) {
  const { text } = localized;
  const isSure = await KnAlertDialog.confirm(overlays, {
    title: text('vl_usercenter.delete_account_confirm_title'),
    content: (
      <KeyAdvice
        withKey={text('vl_usercenter.delete_account_confirm_content')}
        withSigner={text('vl_usercenter.delete_account_confirm_content_signer')}
      />
    ),
    confirmText: text('vl_usercenter.delete_account_confirm'),
    isDestructive: true,
  });
  if (!isSure) return;
  const isGone = await VLLoading.during(overlays, async () => {
    // The others would go on writing for them.
    await client.login.state.value.core?.groups.leaveAll();
    return client.login.deleteAccount();
  });
  if (!isGone) throw new Failure('UndeletedAccountError', 'Something of the account is left');
  await navigator.popToRoot();
}

import { SignerConfigs } from '../nostr/signers/SignerConfigs.ts';
import { KnPicker } from '../vl_common/component/overlay/KnPicker.tsx';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import type { VLApp } from '../vl_common/utils/VLApp.ts';

/** With an app on this phone that holds the key. People choose when there are several. */
export async function loginWithSigner({ client, localized, overlays }: VLApp): Promise<void> {
  const installed = await installedSigners(client.host.signerApps);
  const [first] = installed;
  if (!first) throw new Error(localized.text('vl_login.no_signer_installed'));
  const title = localized.text('vl_login.select_signer');
  const signerKey =
    installed.length > 1 ? await KnPicker.show(overlays, installed, title) : first.value;
  if (!signerKey) return;
  await attemptLogin(client.login, localized, () => client.login.loginWithSigner(signerKey));
}

async function installedSigners(apps: VLApp['client']['host']['signerApps']) {
  const installed: { label: string; value: string }[] = [];
  for (const value of SignerConfigs.getAvailableSigners()) {
    const config = SignerConfigs.getConfig(value);
    if (config && (await apps?.isAppInstalled(config.packageName))) {
      installed.push({ label: config.displayName, value });
    }
  }
  return installed;
}

import type { SignerConfig } from '../nostr/signers/SignerConfigs.ts';
import { Failure } from '../platform/Failure.ts';
import type { DrawingName } from '../vl_common/component/image/images.ts';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnListView } from '../vl_common/component/list/KnListView.tsx';
import { KnDialog } from '../vl_common/component/overlay/KnDialog.tsx';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

type Signer = [key: string, config: SignerConfig];

const drawings: Record<string, DrawingName> = { nostr_aegis: 'aegis', nowser: 'nowser' };

/** Logs in with an app on this phone that holds the key. People choose when there are several. */
export async function loginWithSigner(app: VLApp): Promise<void> {
  const { client } = app;
  const installed = await installedSigners(client);
  if (!installed.length)
    throw new Failure('NoSignerAppError', 'There is no signer app on this phone');
  const signerKey = installed.length > 1 ? await choose(installed, app) : installed[0]?.[0];
  if (!signerKey) return;
  const { login } = client;
  const isSignedIn = await attemptLogin(login, () => login.loginWithSigner(signerKey));
  if (isSignedIn && !login.state.value.account?.circles.length) chatsElsewhere.note(client);
}

async function installedSigners({ host, needs }: VLApp['client']): Promise<Signer[]> {
  const installed: Signer[] = [];
  for (const signer of Object.entries(needs.operator.signerApps)) {
    const [, { packageName }] = signer;
    const isThere = await host.signerApps?.isAppInstalled(packageName).catch(console.error);
    if (isThere) installed.push(signer);
  }
  return installed;
}

function choose(signers: Signer[], { localized, overlays }: VLApp): Promise<string | undefined> {
  const title = localized.text('vl_login.select_signer');
  return KnDialog.show<string>(overlays, title, (close) => (
    <>
      <KnText.titleLarge>{title}</KnText.titleLarge>
      <KnListView
        shrinkWrap
        items={signers.map(([key, { displayName, packageName }]) => ({
          kind: 'label',
          icon: drawings[key] ?? 'icon_login_amber',
          title: displayName,
          subtitle: packageName,
          onTap: () => close(key),
        }))}
      />
    </>
  ));
}

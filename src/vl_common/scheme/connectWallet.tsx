import { NostrWalletConnection } from '../../chatcore/account/NostrWalletConnection.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { isRelayUrl } from '../../chatcore/common/network/isRelayUrl.ts';
import { Failure } from '../../platform/Failure.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import type { VLApp } from '../VLApp.ts';

/** Asks whether the wallet behind a code is to pay for the user. Fails when the code is damaged. */
export async function connectWallet(
  uri: string,
  app: VLApp,
  { account, zaps }: ChatCoreManager,
): Promise<void> {
  const { client, localized, overlays } = app;
  const { text } = localized;
  const { lud16, relay } = read(uri);
  const isMeant = await KnAlertDialog.confirm(overlays, {
    title: text('vl_common.connect_to_wallet'),
    content: (
      <>
        {relay}
        <br />
        {lud16}
      </>
    ),
    confirmText: text('vl_common.confirm'),
  });
  if (!isMeant) return;
  await VLLoading.during(overlays, async () => {
    await zaps.updateNWC(uri);
    // Payments use this wallet from now on, without asking which one.
    const { currentPubKey: me } = account;
    await client.cache.saveForeverData(`${me}.isShowWalletSelector`, false);
    await client.cache.saveForeverData(`${me}.defaultWallet`, 'NWC');
  });
  CommonToast.show(overlays, text('vl_common.operation_success'));
}

function read(uri: string): { relay: string; lud16?: string | undefined } {
  const wallet = URL.canParse(uri) ? NostrWalletConnection.fromURI(uri) : undefined;
  const relay = wallet?.relays.find(isRelayUrl);
  if (!relay) throw new Failure('DamagedWalletCodeError', 'The code names no relay of a wallet');
  return { relay, lud16: wallet?.lud16 };
}

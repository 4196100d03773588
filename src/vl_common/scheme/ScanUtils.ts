import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';
import { decodeChannel } from '../../chatcore/chat/channels/decodeChannel.ts';
import { isSameRelay, plainRelay } from '../../chatcore/circle/relayUrls.ts';
import { isRelayUrl } from '../../chatcore/common/network/isRelayUrl.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';
import { acceptInvitation } from './acceptInvitation.ts';
import { InviteLink } from './InviteLink.ts';
import { identifierIn } from './identifierIn.ts';
import { contactOfModuleAction, isModuleActionURI } from './moduleActionLink.ts';

/** Follows a scanned, typed or opened text: to a person, into a chat or into a circle. */
export class ScanUtils {
  constructor(
    private readonly app: VLApp,
    /** Shows what is wrong with the text. For a typed one the caller shows it at the field. */
    private readonly showFault = (fault: string) => CommonToast.show(app.overlays, fault),
  ) {}

  /** Returns whether the text is of a kind that the app knows. */
  async analysis(text: string): Promise<boolean> {
    const { extendedFeatures, webOrigin } = this.app.client.needs.operator;
    if (InviteLink.isOne(text, webOrigin)) {
      await this.openInvitation(InviteLink.read(text, webOrigin));
      return true;
    }
    if (isModuleActionURI(text)) {
      const pubkey = contactOfModuleAction(text);
      if (pubkey) await this.openUser(Nip19.encodePubkey(pubkey));
      return pubkey !== undefined;
    }
    if (extendedFeatures && /^\s*nostr\+walletconnect:/i.test(text)) {
      await this.openWallet(text.trim());
      return true;
    }
    const identifier = identifierIn(text);
    if (!/^(npub|nprofile)1/.test(identifier)) return this.openChannel(identifier);
    await this.openUser(identifier);
    return true;
  }

  /** Returns whether the text leads to a channel. */
  private async openChannel(identifier: string): Promise<boolean> {
    const { login, needs } = this.app.client;
    const { core } = login.state.value;
    if (!core && needs.operator.extendedFeatures && decodeChannel(identifier)?.isCertain) {
      this.complain('vl_common.str_please_sign_in');
      return true;
    }
    const link = core?.channels.decodeChannel(identifier);
    if (!core || !link) return false;
    try {
      const { openChannel } = await import('./openChannel.ts');
      await openChannel(link, this.app, core);
    } catch (error) {
      const complaint = 'vl_common.failed_to_process_group_scan';
      this.showFault(explainFailure(error, this.app.localized.text, complaint));
    }
    return true;
  }

  private async openWallet(uri: string): Promise<void> {
    const { core } = this.app.client.login.state.value;
    if (!core) return this.complain('vl_common.str_please_sign_in');
    try {
      const { connectWallet } = await import('./connectWallet.tsx');
      await connectWallet(uri, this.app, core);
    } catch (error) {
      const complaint = 'vl_common.failed_to_process_nwc';
      this.showFault(explainFailure(error, this.app.localized.text, complaint));
    }
  }

  private async openUser(identifier: string): Promise<void> {
    const { client, localized, modules, navigator, overlays } = this.app;
    const { text } = localized;
    const { core } = client.login.state.value;
    if (!core) return this.complain('vl_common.str_please_sign_in');
    const profile = decodeProfile(identifier);
    if (!profile) return this.complain('vl_common.user_not_found');
    const { pubkey, relays } = profile;
    const relay = relays.find(isRelayUrl);
    const connected = core.circle.connect.relays([RelayKind.general, RelayKind.circleRelay]);
    const isHere = relays.some((one) => connected.some((other) => isSameRelay(one, other)));
    if (relay && !isHere) {
      const content = text('vl_common.scan_find_not_same_hint', { relay: plainRelay(relay) });
      const confirmText = text('vl_common.confirm');
      if (!(await KnAlertDialog.confirm(overlays, { content, confirmText }))) return;
      const isStillHere = navigator.markPlace();
      await VLLoading.during(overlays, () =>
        core.account.profile.reloadProfileFromElsewhere(pubkey, relay),
      );
      if (!isStillHere()) return;
    }
    await modules.module('vl_chat')?.ContactUserInfoPage?.({ pubkey });
  }

  private async openInvitation(link: InviteLink | undefined): Promise<void> {
    const { signer } = this.app.client.login.state.value;
    if (!link) return this.complain('vl_common.invalid_invite_link_missing_relay');
    if (!signer) return this.complain('vl_common.no_account_logged_in');
    try {
      await acceptInvitation(link, signer, this.app);
    } catch (error) {
      const complaint = 'vl_common.failed_to_process_invite_link';
      this.showFault(explainFailure(error, this.app.localized.text, complaint));
    }
  }

  private complain(key: string): void {
    this.showFault(this.app.localized.text(key));
  }
}

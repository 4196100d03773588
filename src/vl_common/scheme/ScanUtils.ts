import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';
import { decodeChannel } from '../../chatcore/chat/channels/decodeChannel.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import { isSameRelay } from '../../chatcore/circle/relayUrls.ts';
import { RelayKind } from '../../chatcore/common/network/RelayKind.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';
import { InviteLink } from './InviteLink.ts';
import { identifierIn } from './identifierIn.ts';
import { contactOfModuleAction, isModuleActionURI } from './moduleActionLink.ts';

const LONGEST_WAIT = 10_000;

/** Does what a scanned, typed or opened text is for: it leads to a person, into a chat or into a circle. */
export class ScanUtils {
  constructor(
    private readonly app: VLApp,
    /** What is wrong with a typed text stands at its field. */
    private readonly showFault = (fault: string) => CommonToast.show(app.overlays, fault),
  ) {}

  /** Answers whether the text means anything here. */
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

  /** Answers whether the text leads to one. */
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
    const { core } = this.app.client.login.state.value;
    if (!core) return this.complain('vl_common.str_please_sign_in');
    const profile = decodeProfile(identifier);
    if (!profile) return this.complain('vl_common.user_not_found');
    const { pubkey, relays } = profile;
    const [relay] = relays;
    const connected = core.circle.connect.relays([RelayKind.general, RelayKind.circleRelay]);
    if (relay && !connected.some((one) => isSameRelay(one, relay))) {
      const { text } = this.app.localized;
      const content = text('vl_common.scan_find_not_same_hint', { relay });
      if (!(await this.confirm('vl_common.confirm', { title: '', content }))) return;
      await this.during(() => core.account.profile.reloadProfileFromElsewhere(pubkey, relay));
    }
    await this.showUser(pubkey);
  }

  private async openInvitation(link: InviteLink | undefined): Promise<void> {
    const { state } = this.app.client.login;
    const { core, signer } = state.value;
    if (!link) return this.complain('vl_common.invalid_invite_link_missing_relay');
    if (!signer) return this.complain('vl_common.no_account_logged_in');
    try {
      // Nobody leaves their circle for a false one. Without a circle nothing here can check it yet.
      if (link.type === 'oneTime') await core?.groups.inviteLinks.checkOneTimeInviteLink(link);
      if (link.type === 'circle') {
        // Any web page can open such a link, and the circle learns who the user is as soon as the code is used.
        if (!(await this.isWanted(link.relay))) return;
        const api = new CircleApi(signer, this.app.client.needs);
        const joining = () => api.joinWithInvitationCode(link.code, link.relay);
        const { relayUrl } = await this.during(joining);
        if (!(await this.enterCircle(relayUrl, link.relay))) return;
        await this.app.navigator.popToRoot();
        CommonToast.show(this.app.overlays, this.app.localized.text('vl_common.operation_success'));
      } else if (await this.enterCircle(link.relay)) {
        const pubkey = await this.during(() => this.takeKeyPackage(link));
        await this.app.navigator.popToRoot();
        await this.showUser(pubkey);
      }
    } catch (error) {
      const complaint = 'vl_common.failed_to_process_invite_link';
      this.showFault(explainFailure(error, this.app.localized.text, complaint));
    }
  }

  /** Whom the next chat can be started with. Fails before anything changes when the key package is not theirs. */
  private async takeKeyPackage(link: Exclude<InviteLink, { type: 'circle' }>): Promise<string> {
    const { core } = this.app.client.login.state.value;
    if (!core) throw new Error('The circle has been left');
    const { connect, relay } = core.circle;
    const { inviteLinks } = core.groups;
    if (link.type === 'permanent')
      await inTime(connect.waitForRelayConnection({ relay }), LONGEST_WAIT);
    const { ownerPubkey } =
      link.type === 'permanent'
        ? await inviteLinks.handlePermanentInviteLink(link.eventid)
        : await inviteLinks.handleOneTimeInviteLink(link.keypackage, [link.relay], link.pubkey);
    return ownerPubkey;
  }

  /**
   * Asks before it leaves the circle that the user is in, unless they have agreed to this relay. Answers whether they are
   * in the other one now.
   */
  private async enterCircle(relayUrl: string, agreedRelay?: string): Promise<boolean> {
    const { client, localized } = this.app;
    const { text } = localized;
    const known = this.findCircle(relayUrl);
    if (known && known.id === client.login.currentCircle?.id) return true;
    const isElsewhere = agreedRelay !== undefined && !isSameRelay(relayUrl, agreedRelay);
    const isAgreed = agreedRelay !== undefined && !isElsewhere;
    if (!isAgreed && !(await this.isWanted(relayUrl, isElsewhere))) return false;
    try {
      await this.during(() =>
        known ? client.login.switchToCircle(known) : client.login.joinCircle(relayUrl),
      );
      return true;
    } catch (error) {
      const complaint = known
        ? 'vl_common.failed_to_switch_circle'
        : 'vl_common.failed_to_join_circle';
      const content = explainFailure(error, text, complaint);
      await KnAlertDialog.show(this.app.overlays, [KnAlertAction.ok], { content });
      return false;
    }
  }

  /** An address means nothing to most people. They see it where a circle sends them on to another one. */
  private isWanted(relayUrl: string, isElsewhere = false): Promise<boolean> {
    const { text } = this.app.localized;
    const known = this.findCircle(relayUrl);
    return known
      ? this.confirm('vl_common.switch_circle', {
          title: text('vl_common.switch_circle'),
          content: text('vl_common.switch_circle_dialog_content', { name: known.name }),
        })
      : this.confirm('vl_common.join_circle', {
          title: text('vl_common.join_circle'),
          content: isElsewhere
            ? text('vl_common.join_other_circle_dialog_content', { relay: relayUrl })
            : text('vl_common.join_circle_dialog_content'),
        });
  }

  /** Finds a circle that the account has. */
  private findCircle(relayUrl: string): Circle | undefined {
    const circles = this.app.client.login.state.value.account?.circles;
    return circles?.find((circle) => isSameRelay(circle.relayUrl, relayUrl));
  }

  private async showUser(pubkey: string): Promise<void> {
    await this.app.modules.module('vl_chat')?.ContactUserInfoPage?.({ pubkey });
  }

  private async confirm(
    label: string,
    question: { title: string; content: string },
  ): Promise<boolean> {
    const { overlays, localized } = this.app;
    const actions = [KnAlertAction.cancel, { label: localized.text(label), value: true }];
    return (await KnAlertDialog.show(overlays, actions, question)) === true;
  }

  private during<Result>(work: () => Promise<Result>): Promise<Result> {
    return VLLoading.during(this.app.overlays, work);
  }

  private complain(key: string): void {
    this.showFault(this.app.localized.text(key));
  }
}

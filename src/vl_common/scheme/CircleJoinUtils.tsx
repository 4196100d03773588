import { type Circle, CircleType } from '../../chatcore/circle/Circle.ts';
import { isSameRelay } from '../../chatcore/circle/relayUrls.ts';
import { Failure } from '../../platform/Failure.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { KnTextHighlight } from '../component/KnTextHighlight.tsx';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { PingHelper } from '../network/PingHelper.ts';
import { TorNetworkHelper } from '../network/TorNetworkHelper.ts';
import { Adapt } from '../utils/Adapt.ts';
import { useText } from '../utils/useText.ts';
import type { VLApp } from '../VLApp.ts';
import { askForCircle } from './askForCircle.tsx';
import { InviteLink } from './InviteLink.ts';
import { ScanUtils } from './ScanUtils.ts';

const meshNames = ['meshchat', 'mesh@'];

interface JoinOptions {
  /** Whether an invitation is followed, too. */
  supportInvite?: boolean;
  /** Whether the relay has to answer first. */
  usePreCheck?: boolean;
  /** Aborted when people don't want to join any more. */
  signal?: AbortSignal;
}

/** Joins the circle that people have typed. */
export class CircleJoinUtils {
  constructor(private readonly app: VLApp) {}

  /** Asks people to join a circle, for what needs one. Returns whether they have joined. */
  async showJoinCircleGuideDialog(): Promise<boolean> {
    const text = await this.texts('vl_usercenter', 'vl_home');
    const goesOn = await KnAlertDialog.confirm(this.app.overlays, {
      title: text('vl_usercenter.circle_required_title'),
      content: text('vl_usercenter.profile_circle_info_dialog'),
      confirmText: text('vl_home.join_circle'),
    });
    return goesOn ? this.showJoinCircleDialog() : false;
  }

  /** Returns whether the user has joined a circle. */
  async showJoinCircleDialog(): Promise<boolean> {
    const text = await this.texts('vl_home');
    const [suggestion] = Object.keys(this.app.client.needs.operator.presetRelays);
    const input = await askForCircle(this.app, {
      title: text('vl_home.join_circle_title'),
      label: text('vl_home.join_circle_input_label'),
      confirmText: text('vl_home.add'),
      request: text('vl_home.join_circle_description'),
      question: text('vl_common.circle_intro_title'),
      belowInput: (text$) => suggestion && <Suggestion relay={suggestion} text$={text$} />,
      onConfirm: async (address, signal) => {
        await this.processJoinCircle(address, { signal });
        return true;
      },
    });
    return input !== undefined;
  }

  /** Joins the circle of a relay, by its address or short name. */
  async processJoinCircle(
    input: string,
    { supportInvite = false, usePreCheck = true, signal }: JoinOptions = {},
  ): Promise<void> {
    const { client, localized, overlays } = this.app;
    const { login, needs } = client;
    const address = input.trim();
    if (supportInvite && InviteLink.isOne(address, needs.operator.webOrigin)) {
      new ScanUtils(this.app).analysis(address).catch(console.error);
      return;
    }
    const name = address.toLowerCase();
    const isMesh = meshNames.includes(name);
    const presets = new Map(Object.entries(needs.operator.presetRelays));
    const relayUrl = isMesh ? '' : (presets.get(name) ?? address);
    const isMeant = (circle: Circle) => isSameRelay(circle.relayUrl, relayUrl);
    if (login.currentCircle && isMeant(login.currentCircle)) {
      if (isMesh)
        CommonToast.show(overlays, localized.text('vl_common.meshchat_circle_already_exists'));
      return;
    }
    const isKnown = login.state.value.account?.circles.some(isMeant);
    if (usePreCheck && !isMesh && !isKnown) await this.checkRelay(relayUrl, signal);
    signal?.throwIfAborted();
    await login.joinCircle(relayUrl, isMesh ? CircleType.meshchat : CircleType.relay);
  }

  private async checkRelay(relayUrl: string, signal?: AbortSignal): Promise<void> {
    const { needs, tor } = this.app.client;
    const { text } = this.app.localized;
    if (!/^wss?:\/\//i.test(relayUrl)) throw new Failure('NoRelayAddressError', relayUrl);
    const namesAnother = /.wss?:\/\//i.test(relayUrl);
    if (namesAnother) throw new Failure('SeveralRelaysError', relayUrl);
    if (!URL.canParse(relayUrl)) throw new Failure('NoHostError', relayUrl);
    if (TorNetworkHelper.isOnionUrl(relayUrl)) await tor.initialize();
    if (await PingHelper.reachable(needs, relayUrl)) return;
    signal?.throwIfAborted();
    const goesOn = await KnAlertDialog.confirm(this.app.overlays, {
      title: text('vl_common.network_warning_title'),
      content: text('vl_common.network_warning_message', { relay: relayUrl }),
      confirmText: text('vl_common.continue_anyway'),
    });
    if (!goesOn) throw new Failure('NotJoinedError', `${relayUrl} does not answer`);
  }

  /** Loads the texts of modules that may not have been opened yet. */
  private async texts(...moduleNames: string[]): Promise<Localized['text']> {
    await Promise.all(moduleNames.map((name) => this.app.localized.registerLocale(name)));
    return this.app.localized.text;
  }
}

/** For people who do not know any relay. */
function Suggestion({ relay, text$ }: { relay: string; text$: ValueNotifier<string> }) {
  const hint = useText()('vl_common.hint_dont_know_what_to_input', { relay });
  const take = (name: string) => {
    text$.value = name;
  };
  return (
    <div style={{ display: 'flex', alignItems: 'center', gap: Adapt.px(8) }}>
      <KnIcon icon="lightbulb" size={Adapt.px(16)} color={ColorToken.onSurfaceVariant} />
      <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
        <KnTextHighlight text={hint} rules={[{ pattern: relay, onTap: take }]} />
      </KnText.bodySmall>
    </div>
  );
}

import { type CallSignal, mediaOf } from '../chatcore/chat/calls/CallSignal.ts';
import { asText } from '../nostr/checked.ts';
import { generate64RandomHexChars } from '../nostr/Keychain.ts';
import type { CallMedia, OpenLine } from '../platform/CallLine.ts';
import { Failure } from '../platform/Failure.ts';
import { FairShare } from '../platform/FairShare.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { TorNetworkHelper } from '../vl_common/network/TorNetworkHelper.ts';
import type { VLClient } from '../vl_common/VLApp.ts';
import { Call } from './Call.ts';

/** In a minute, from one person. Each call has an answer, and relays take only so much from this device. */
const MOST_CALLS = 10;

type CallClient = Pick<VLClient, 'hub' | 'login' | 'mediaTurn' | 'needs'> & {
  appConfig: Pick<VLClient['appConfig'], 'useTorNetworkNotifier'>;
};

/** Holds the one call that the user is in. */
export class CallManager {
  /** The last call, also when it is over. */
  readonly current = new ValueNotifier<Call | undefined>(undefined);
  private readonly calls = new FairShare(MOST_CALLS);

  constructor(
    private readonly client: CallClient,
    private readonly openLine: OpenLine,
  ) {
    const { appConfig, hub, login } = client;
    hub.addObserver({ didCallSignalCallBack: (signal) => this.receive(signal) });
    login.state.subscribe(() => {
      if (!login.state.value.core) this.busyWith?.hangUp(); // the user leaves the circle
    });
    appConfig.useTorNetworkNotifier.subscribe(() => {
      if (this.usesTor) this.busyWith?.hangUp();
    });
  }

  /** Does nothing during another call. Fails when the call cannot begin. */
  async startCall(media: CallMedia, privateGroupId: string, peer: string): Promise<void> {
    if (this.busyWith) return;
    this.expectNoTor();
    const id = generate64RandomHexChars();
    const call = new Call(id, this.needsOf(id, media, privateGroupId, peer));
    this.enter(call);
    await call.start();
  }

  /** Ends the call that is on in this chat, if there is one. Resolves when the chat has its line. */
  async endCallIn(chatId: string): Promise<void> {
    const { busyWith } = this;
    if (busyWith?.needs.privateGroupId !== chatId) return;
    busyWith.hangUp();
    await this.client.login.state.value.core?.calling.areNoted();
  }

  private enter(call: Call): void {
    const { isCallOn } = this.client.mediaTurn;
    isCallOn.value = true;
    const { core } = this.client.login.state.value;
    const { peer, privateGroupId } = call.needs;
    const stopFollowing = core?.account
      .getUserNotifier(core.account.currentPubKey)
      .subscribe(() => {
        const isBlocked = core.account.blockList.inBlockList(peer);
        if (isBlocked || !core.groups.checkInMyGroupList(privateGroupId)) call.hangUp();
      });
    call.state.subscribe(() => {
      isCallOn.value = this.busyWith !== undefined;
      if (call.isOver) stopFollowing?.();
    });
    this.current.value = call;
  }

  private get busyWith(): Call | undefined {
    const call = this.current.value;
    return call?.isOver ? undefined : call;
  }

  /** A call goes from device to device, past Tor: it would show where the user is. */
  private get usesTor(): boolean {
    const { appConfig, login } = this.client;
    const isInOnionCircle = TorNetworkHelper.isOnionUrl(login.currentCircle?.relayUrl ?? '');
    return appConfig.useTorNetworkNotifier.value || isInOnionCircle;
  }

  private expectNoTor(): void {
    if (this.usesTor) throw new Failure('CallWithTorError', 'A call does not go through Tor');
  }

  private receive(signal: CallSignal): void {
    const { busyWith } = this;
    const isMeant = busyWith?.id === signal.offerId && busyWith.needs.peer === signal.sender;
    if (signal.state === 'offer') this.ring(signal);
    // Signals of other calls are ignored.
    else if (isMeant) busyWith.receive(signal).catch(console.error);
  }

  private ring({ body, offerId, privateGroupId, sender }: CallSignal): void {
    if (!this.calls.take(sender)) return;
    const media = mediaOf(body);
    const needs = this.needsOf(offerId, media, privateGroupId, sender);
    const { busyWith } = this;
    const own = busyWith?.needs.peer === sender ? busyWith : undefined;
    if (own?.outranks(offerId)) {
      needs.forget(); // by the same rule the other device gives up this call
      return;
    }
    const isMutual = own?.happen('outranked') ?? false;
    if (isMutual) own?.needs.forget();
    // Somebody who calls again during a call has lost it: their app was closed in the middle.
    else own?.happen('failed');
    if (busyWith && !own) {
      needs.send('disconnect', { reason: 'inCalling', media }).catch(() => {});
      return;
    }
    const call = new Call(offerId, needs, asText(body.sdp));
    this.enter(call);
    // Somebody who has started a voice call has not agreed to be seen.
    const isChosen = media === 'audio' || own?.needs.media === 'video';
    if (isMutual && isChosen) call.accept().catch(console.error);
  }

  private needsOf(id: string, media: CallMedia, privateGroupId: string, peer: string) {
    const { login, needs } = this.client;
    const { core } = login.state.value;
    if (!core) throw new Error('Not in a circle');
    const place = { offerId: id, privateGroupId, receiver: peer };
    const openLine: Call['needs']['openLine'] = async (listener) => {
      this.expectNoTor();
      return this.openLine(media, needs.operator.iceServers ?? [], listener);
    };
    const send: Call['needs']['send'] = (type, body) => core.calling.send(place, type, body);
    const connected = () => core.calling.connected(id);
    const forget = () => core.calling.forget(id);
    return { connected, forget, media, openLine, peer, privateGroupId, send };
  }
}

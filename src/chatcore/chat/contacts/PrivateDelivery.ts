import { Nip17 } from '../../../nostr/codecs/chats/Nip17.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { ConnectStatus } from '../../common/network/ConnectStatus.ts';

/** Sends events that only their receiver can see. */
export class PrivateDelivery {
  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  /** Does not fail: what is in the way is the answer. */
  async deliver(event: Event, receiver: string): Promise<Omit<OKEvent, 'eventId'>> {
    const { connect, needs, signer } = this.circle;
    try {
      const wrap = await Nip17.encode(event, { receiver }, signer, needs.nostr);
      return await connect.sendEvent(wrap, { toRelays: await this.relaysOf(receiver) });
    } catch (error) {
      return { status: false, message: messageOf(error) };
    }
  }

  /** To each of them. One copy that reaches somebody else is enough. */
  async deliverToAll(event: Event, receivers: readonly string[]): Promise<OKEvent> {
    const results = await Promise.all(receivers.map((receiver) => this.deliver(event, receiver)));
    const others = results.filter((_, i) => receivers[i] !== this.account.currentPubKey);
    const judged = others.length ? others : results;
    const result = judged.find(({ status }) => status) ?? judged[0];
    return { status: false, message: 'no receivers', ...result, eventId: event.id };
  }

  /** None, when none of them is connected: then the circle's take the message. */
  private async relaysOf(pubKey: string): Promise<string[]> {
    const { webSockets } = this.circle.connect;
    const { dmRelayList = [], inboxRelayList = [] } =
      (await this.account.getUserInfo(pubKey)) ?? {};
    const relays = [...new Set([...dmRelayList, ...inboxRelayList])];
    const isOpen = (relay: string) => webSockets.get(relay)?.status === ConnectStatus.open;
    return relays.some(isOpen) ? relays : [];
  }
}

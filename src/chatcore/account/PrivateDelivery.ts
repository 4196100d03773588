import { Nip17 } from '../../nostr/codecs/chats/Nip17.ts';
import type { Event } from '../../nostr/Event.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import { messageOf } from '../../platform/messageOf.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { isRelayUrl } from '../common/network/isRelayUrl.ts';
import { receivingRelays } from '../common/network/RelayKind.ts';
import type { Account } from './Account.ts';
import type { UserDBISAR } from './UserDBISAR.ts';

/** People name two or three relays. If somebody names hundreds, most of them are left out. */
const MOST_RELAYS = 6;

/** Sends events that only their receiver can see, to where they read. */
export class PrivateDelivery {
  /** The people whose relays have been asked for in this stay. They may have changed since the last one. */
  private readonly asked = new Map<string, Promise<void>>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  /** Never fails: the result says what was in the way. */
  async deliver(event: Event, receiver: string): Promise<Omit<OKEvent, 'eventId'>> {
    const { connect, needs, signer } = this.circle;
    try {
      const wrap = await Nip17.encode(event, { receiver }, signer, needs.nostr);
      const toRelays = await this.relaysOf(receiver);
      // Somebody who names no relay reads on one of the user's, since they have written there.
      if (!toRelays.length) return await connect.sendEvent(wrap, { relayKinds: receivingRelays });
      const sending = toRelays.map((relay) =>
        connect.forErrand([relay], () => connect.sendEvent(wrap, { toRelays: [relay] })),
      );
      return await firstSuccess(sending);
    } catch (error) {
      return { status: false, message: messageOf(error) };
    }
  }

  /** Sends a copy to each of them. It is enough that one of the others gets theirs. */
  async deliverToAll(event: Event, receivers: readonly string[]): Promise<OKEvent> {
    const results = await Promise.all(receivers.map((receiver) => this.deliver(event, receiver)));
    const others = results.filter((_, i) => receivers[i] !== this.account.currentPubKey);
    const judged = others.length ? others : results;
    const result = judged.find(({ status }) => status) ?? judged[0];
    return { status: false, message: 'no receivers', ...result, eventId: event.id };
  }

  private async relaysOf(pubKey: string): Promise<string[]> {
    if (this.circle.needs.operator.extendedFeatures) await this.askOnce(pubKey);
    const user = await this.account.getUserInfo(pubKey);
    return user ? relaysIn(user) : [];
  }

  private askOnce(pubKey: string): Promise<void> {
    const asking = this.asked.get(pubKey) ?? this.ask(pubKey);
    this.asked.set(pubKey, asking);
    return asking;
  }

  /** Asks the circle's relay, and then a public one: the circle's relay does not know people who are only elsewhere. */
  private async ask(pubKey: string): Promise<void> {
    const { profile } = this.account;
    const { publicRelay } = this.circle.needs.operator.endpoints;
    const user = await profile.reloadProfileFromRelay(pubKey);
    if (user && (!user.lastUpdatedTime || !relaysIn(user).length))
      await profile.reloadProfileFromElsewhere(pubKey, publicRelay.address);
  }
}

/** The relays for private messages come first. */
function relaysIn({ dmRelayList, inboxRelayList }: UserDBISAR): string[] {
  const relays = [...dmRelayList, ...inboxRelayList].filter(isRelayUrl);
  return [...new Set(relays)].slice(0, MOST_RELAYS);
}

/** Returns the first success. Without one, silence counts more than a refusal: that relay may take the event later. */
async function firstSuccess(sending: Promise<OKEvent>[]): Promise<OKEvent> {
  const successes = sending.map(async (one) => {
    const result = await one;
    if (!result.status) throw new Error(result.message);
    return result;
  });
  return Promise.any(successes).catch(async () => {
    const results = await Promise.all(sending);
    return results.find(({ isUnanswered }) => isUnanswered) ?? (results[0] as OKEvent);
  });
}

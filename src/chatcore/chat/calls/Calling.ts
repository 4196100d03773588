import { Nip100, type Signaling, SignalingState } from '../../../nostr/codecs/chats/Nip100.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { CALL_SIGNAL } from '../../../nostr/signedKinds.ts';
import { isUnreadable } from '../../../nostr/Unreadable.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import type { GroupEventHandler, HandledEvents } from '../privateGroups/GroupParts.ts';
import type { Groups } from '../privateGroups/Groups.ts';

/** In seconds. Whose clock is ahead by more hears no call: signals are over when they arrive. */
const LIFETIME = 600;

const encoders = {
  offer: Nip100.offer,
  answer: Nip100.answer,
  candidate: Nip100.candidate,
  disconnect: Nip100.close,
};

/** Where the two talk, and which of their calls it is about. */
export interface CallPlace {
  privateGroupId: string;
  receiver: string;
  offerId: string;
}

export interface CallSignal extends Signaling {
  privateGroupId: string;
}

export interface CallingCallBacks {
  callSignalCallBack(signal: CallSignal): void;
}

/** How two people agree on a call: in messages to the encrypted group that their chat is. */
export class Calling implements GroupEventHandler {
  readonly kinds = [CALL_SIGNAL];
  private lastSending: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly circle: OpenCircle,
    private readonly groups: Groups,
    private readonly callBacks: CallingCallBacks,
  ) {
    groups.handlers.push(this);
  }

  /** In the order of the calls: a hang-up never overtakes what it ends. */
  send(place: CallPlace, type: SignalingState, body: object): Promise<OKEvent> {
    const sending = this.lastSending.then(async () => {
      const { circle, groups } = this;
      const { privateGroupId: groupId } = place;
      const signal = { ...place, groupId, content: JSON.stringify(body) };
      const event = await encoders[type](signal, circle.signer);
      const end = String(currentUnixTimestampSeconds() + LIFETIME);
      // Who was away learns from the end that somebody has called.
      const expiration = type === SignalingState.disconnect ? undefined : end;
      const group = groups.getPrivateGroupNotifier(groupId).value;
      return groups.chat.sendMessageToMLSGroup(group, event, expiration);
    });
    this.lastSending = sending.catch(() => {});
    return this.circle.work.track(sending);
  }

  /** What came at once from one group. Offers come last: one that is over already does not ring. */
  async read(events: Event[], privateGroupId: string): Promise<HandledEvents> {
    const signals = events.flatMap((event) => this.decode(event, privateGroupId));
    const isOffer = ({ state }: Signaling) => Number(state === SignalingState.offer);
    signals.sort((a, b) => isOffer(a) - isOffer(b));
    return {
      writes: [],
      tell: () => {
        for (const signal of signals) this.callBacks.callSignalCallBack(signal);
      },
    };
  }

  private decode(event: Event, privateGroupId: string): CallSignal[] {
    try {
      return [{ ...Nip100.decode(event, this.circle.signer.publicKey), privateGroupId }];
    } catch (error) {
      if (isUnreadable(error)) return [];
      throw error;
    }
  }
}

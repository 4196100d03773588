import { Nip100, SignalingState } from '../../../nostr/codecs/chats/Nip100.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { CALL_SIGNAL } from '../../../nostr/signedKinds.ts';
import { trace } from '../../../nostr/trace.ts';
import { isUnreadable } from '../../../nostr/Unreadable.ts';
import { messageOf } from '../../../platform/messageOf.ts';
import { oneAfterTheOther } from '../../../platform/threads/oneAfterTheOther.ts';
import type { NotificationHelper } from '../../account/NotificationHelper.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { LARGEST_CLOCK_FAULT } from '../messages/believableTime.ts';
import type { GroupDBISAR } from '../privateGroups/GroupDBISAR.ts';
import type {
  GroupEventHandler,
  GroupsCallBacks,
  HandledEvents,
} from '../privateGroups/GroupParts.ts';
import type { Groups } from '../privateGroups/Groups.ts';
import { CallJournal } from './CallJournal.ts';
import { type CallSignal, readSignal } from './CallSignal.ts';

const encoders = {
  offer: Nip100.offer,
  answer: Nip100.answer,
  candidate: Nip100.candidate,
  disconnect: Nip100.close,
};

/** Where the two talk, and which of their calls it is about. */
interface CallPlace {
  privateGroupId: string;
  receiver: string;
  offerId: string;
}

export interface CallingCallBacks {
  /** An offer is told once, and only while it rings. */
  callSignalCallBack(signal: CallSignal): void;
}

/** How two people agree on a call: in messages to the encrypted group that their chat is. */
export class Calling implements GroupEventHandler {
  readonly kinds = [CALL_SIGNAL];
  private readonly journal: CallJournal;
  private readonly sendInTurn = oneAfterTheOther();
  private readonly noteInTurn = oneAfterTheOther();
  /** Calls whose offer no relay has confirmed: nobody has missed them. */
  private readonly unheard = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly groups: Groups,
    private readonly notifications: NotificationHelper,
    private readonly callBacks: { calls: CallingCallBacks; groups: GroupsCallBacks },
  ) {
    this.journal = new CallJournal(circle, groups, callBacks.groups);
    groups.handlers.push(this);
  }

  init(): Promise<void> {
    return this.journal.endOld();
  }

  /** From now on the two hear each other: both devices measure the time themselves. */
  connected(offerId: string): void {
    this.journal.connected(offerId);
  }

  /** For when both have called at once, and the other one's call counts. */
  forget(offerId: string): void {
    this.inTurn(() => this.journal.forget(offerId));
  }

  /** In the order of the calls: a hang-up never overtakes what it ends. */
  async send(place: CallPlace, state: SignalingState, body: object): Promise<OKEvent> {
    const { circle, groups } = this;
    const group = groups.myGroups.get(place.privateGroupId)?.value;
    if (!group || !isOfTwo(group))
      return { eventId: '', status: false, message: 'group not found' };
    const sending = this.sendInTurn(() => this.publish(place, group, state, body));
    if (state === 'disconnect') circle.lastWord = sending.catch(() => {});
    const sender = circle.signer.publicKey;
    const time = currentUnixTimestampSeconds();
    this.note({ ...place, sender, state, body: { ...body }, time, isLive: true }, sending);
    return circle.work.track(sending);
  }

  async read(events: Event[], privateGroupId: string): Promise<HandledEvents> {
    const { callBacks, groups, journal } = this;
    const group = groups.getPrivateGroupNotifier(privateGroupId).value;
    // Any member of a larger group could make the phones of all others ring.
    const signals = isOfTwo(group) ? events.flatMap((event) => this.decode(event, group)) : [];
    // What came in the same second has no order.
    signals.sort((a, b) => Number(b.state === 'offer') - Number(a.state === 'offer'));
    const ids = [...new Set(signals.map(({ offerId }) => offerId))];
    const calls = await Promise.all(
      ids.map((id) =>
        journal.follow(
          id,
          signals.filter(({ offerId }) => offerId === id),
        ),
      ),
    );
    /** An offer may come twice, also at once. */
    const isNew = (signal: CallSignal) => {
      const first = signals.find(({ offerId }) => offerId === signal.offerId);
      return signal === first && calls[ids.indexOf(signal.offerId)]?.isNew;
    };
    return {
      writes: calls.flatMap(({ writes }) => writes),
      tell() {
        for (const { tell } of calls) tell();
        for (const signal of signals)
          if (signal.state !== 'offer' || isNew(signal)) callBacks.calls.callSignalCallBack(signal);
      },
    };
  }

  private async publish(
    place: CallPlace,
    group: GroupDBISAR,
    state: SignalingState,
    body: object,
  ): Promise<OKEvent> {
    const { circle, groups } = this;
    // Whoever knows the call stops ringing, and nobody else learns of it.
    const said = this.unheard.has(place.offerId) ? { ...body, reason: 'error' } : body;
    const signal = { ...place, groupId: place.privateGroupId, content: JSON.stringify(said) };
    const event = await encoders[state](signal, circle.signer);
    // This clock may be behind, and that of the relay or the friend ahead: to them it must not be over yet.
    const end = String(currentUnixTimestampSeconds() + 2 * LARGEST_CLOCK_FAULT);
    // Who was away learns from the end that somebody has called.
    const expiration = state === SignalingState.disconnect ? undefined : end;
    // Nobody's phone rings for a call that was given up while the network was away.
    const isForNow = state === SignalingState.offer;
    const answer = await groups.chat.sendMessageToMLSGroup(group, event, { expiration, isForNow });
    if (!isForNow) return answer;
    if (answer.status) this.notifications.wake([place.receiver]);
    else this.unheard.add(place.offerId);
    return answer;
  }

  /** An offer that the relay does not have was no call, whatever the user has done meanwhile. */
  private note(signal: CallSignal, sending: Promise<OKEvent>): void {
    if (signal.state === 'candidate') return;
    this.inTurn(async () => {
      if (this.unheard.has(signal.offerId)) return;
      await this.journal.note(signal);
      if (signal.state !== 'offer') return;
      const { status } = await sending.catch(() => ({ status: false }));
      if (!status) await this.journal.forget(signal.offerId);
    });
  }

  private inTurn(run: () => Promise<void>): void {
    this.circle.work.start('Noting a call', this.noteInTurn(run));
  }

  private decode(event: Event, group: GroupDBISAR): CallSignal[] {
    const { privateGroupId } = group;
    const isLive = this.groups.hasCaughtUp(group);
    try {
      return [readSignal(event, this.circle.signer.publicKey, { privateGroupId, isLive })];
    } catch (error) {
      if (!isUnreadable(error)) throw error;
      trace('dropped', event, messageOf(error));
      return [];
    }
  }
}

function isOfTwo({ isDirectMessage, members }: GroupDBISAR): boolean {
  return isDirectMessage && members.length === 2;
}

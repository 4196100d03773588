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
import { LARGEST_CLOCK_FAULT } from '../../common/believableTime.ts';
import { CONNECTION_LOST } from '../../common/network/connect/Publishing.ts';
import { RelayKind } from '../../common/network/RelayKind.ts';
import type { Messages } from '../messages/Messages.ts';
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
  /** Calls whose offer no relay has confirmed. They count as never made. */
  private readonly unheard = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly groups: Groups,
    messages: Messages,
    private readonly notifications: NotificationHelper,
    private readonly callBacks: { calls: CallingCallBacks; groups: GroupsCallBacks },
  ) {
    this.journal = new CallJournal(circle, groups, messages, callBacks.groups);
    groups.handlers.push(this);
  }

  init(): Promise<void> {
    return this.journal.endOld();
  }

  /** From now on the two hear each other: both devices measure the time themselves. */
  connected(offerId: string): void {
    this.journal.connected(offerId);
  }

  /** Deletes a call. When both have called at once, only one of the two calls counts. */
  forget(offerId: string): void {
    this.inTurn(() => this.journal.forget(offerId));
  }

  /** Resolves when all that this device has done so far is written down. */
  areNoted(): Promise<void> {
    return this.noteInTurn(async () => {});
  }

  /** Sends signals one after the other, so that a hang-up never overtakes the signals before it. */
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
    // In a larger group, any member could make the phones of all others ring.
    const signals = isOfTwo(group) ? events.flatMap((event) => this.decode(event, group)) : [];
    // Signals of the same second come in any order. The offer has to be the first.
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
    // A relay may have the offer without having confirmed it. This reason ends the ringing, and leaves no missed call.
    const said = this.unheard.has(place.offerId) ? { ...body, reason: 'error' } : body;
    const signal = { ...place, groupId: place.privateGroupId, content: JSON.stringify(said) };
    const event = await encoders[state](signal, circle.signer);
    // The clocks of the relay and the friend may be ahead of this one, and the signal must not be over for them.
    const end = String(currentUnixTimestampSeconds() + 2 * LARGEST_CLOCK_FAULT);
    // The end of a call never expires: people who were away learn from it that somebody has called.
    const expiration = state === SignalingState.disconnect ? undefined : end;
    // An offer is not sent later: the user may have given up the call while the network was away.
    const isForNow = state === SignalingState.offer;
    const send = () => groups.chat.sendMessageToMLSGroup(group, event, { expiration, isForNow });
    let answer = await send();
    if (!isForNow) return answer;
    // The connection was dead, and a new one is here already: the user still waits.
    const isBack = circle.connect.relays([RelayKind.circleRelay]).length > 0;
    if (answer.message === CONNECTION_LOST && isBack) answer = await send();
    if (answer.status) this.notifications.wake([place.receiver]);
    else this.unheard.add(place.offerId);
    return answer;
  }

  /** Writes down the call. It is deleted again if the relay does not get the offer, whatever the user has done since. */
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

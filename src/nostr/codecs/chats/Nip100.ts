/** How two people agree on a call. The call engine makes and reads the contents. */
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { CALL_SIGNAL as SIGNAL } from '../../signedKinds.ts';
import { Unreadable } from '../../Unreadable.ts';
import { expectKind, lastText, lastValue } from '../reading.ts';

/** As the "type" tag has it. */
export const SignalingState = {
  disconnect: 'disconnect',
  offer: 'offer',
  answer: 'answer',
  candidate: 'candidate',
} as const;
export type SignalingState = keyof typeof SignalingState;

export interface Signaling {
  sender: string;
  receiver: string;
  content: string;
  state: SignalingState;
  /** Tells calls apart. */
  offerId: string;
}

interface Signal {
  receiver: string;
  content: string;
  offerId: string;
  groupId: string;
}

export const Nip100 = {
  offer: encoderOf(SignalingState.offer),
  answer: encoderOf(SignalingState.answer),
  candidate: encoderOf(SignalingState.candidate),
  close: encoderOf(SignalingState.disconnect),

  decode(event: Event, publicKey: string): Signaling {
    expectKind(event, 'nip100', SIGNAL);
    const { tags } = event;
    const receiver = lastText(tags, 'p');
    if (receiver !== publicKey) {
      throw new Unreadable(`${event.kind} is not valid p2p calling event`);
    }
    return {
      sender: event.pubkey,
      receiver,
      content: event.content,
      state: Nip100.typeToState(lastText(tags, 'type')),
      offerId: lastValue(tags, 'e') ?? event.id,
    };
  },

  typeToState(type: string): SignalingState {
    const state = Object.values(SignalingState).find((state) => state === type);
    if (!state) throw new Unreadable('not valid type');
    return state;
  },
};

function encoderOf(type: SignalingState) {
  return ({ receiver, content, offerId, groupId }: Signal, signer: Signer): Promise<Event> => {
    const tags = [
      ['type', type],
      ['p', receiver],
      ['e', offerId],
      ['h', groupId],
    ];
    return Event.from({ kind: SIGNAL, tags, content }, signer);
  };
}

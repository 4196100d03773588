/** Events that only their receiver can see: https://github.com/nostr-protocol/nips/blob/master/59.md */
import { asObject, parseJson } from '../../checked.ts';
import { Event } from '../../Event.ts';
import * as signedKinds from '../../signedKinds.ts';
import { Unreadable } from '../../Unreadable.ts';
import { expectKind } from '../reading.ts';
import { WELCOME } from './Nip104.ts';

export const GIFT_WRAP = 1059;
export const SEAL = signedKinds.SEAL;

/** Decrypts with the receiver's key, and checks signatures. */
export interface Opener {
  decryptNip44(payload: string, peer: string): string | Promise<string>;
  isValid(event: Event): boolean | Promise<boolean>;
}

export const Nip59 = {
  /** Returns the innermost event, whose author has been checked. */
  async decode(wrap: Event, opener: Opener): Promise<Event> {
    expectKind(wrap, 'nip59', GIFT_WRAP);
    const event = readEvent(await opener.decryptNip44(wrap.content, wrap.pubkey));
    if (event.kind === SEAL) return openSeal(event, opener);
    // The group engine finds out whether a welcome is genuine.
    if (event.kind === WELCOME) return withId(event);
    if (await opener.isValid(event)) return event;
    throw new Unreadable('Nobody has signed or sealed the event');
  },
};

async function openSeal(seal: Event, opener: Opener): Promise<Event> {
  if (!(await opener.isValid(seal))) {
    throw new Unreadable('Invalid seal signature - possible forgery attempt');
  }
  const event = readEvent(await opener.decryptNip44(seal.content, seal.pubkey));
  if (event.pubkey !== seal.pubkey) {
    throw new Unreadable(
      'Seal pubkey does not match rumor pubkey - possible impersonation attempt',
    );
  }
  return withId({ ...event, sig: '', isSealed: true });
}

function readEvent(text: string): Event {
  return Event.fromJson({ id: '', ...asObject(parseJson(text)) });
}

/** An event with a false id could replace another one. */
function withId(event: Event): Event {
  const id = Event.processEventId(event);
  if (event.id && event.id !== id) throw new Unreadable('The event has a wrong id');
  return { ...event, id };
}

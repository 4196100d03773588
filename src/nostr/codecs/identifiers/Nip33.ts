/** Events that a newer one replaces: https://github.com/nostr-protocol/nips/blob/master/01.md#tags */
import { Unreadable } from '../../Unreadable.ts';

export interface EventCoordinates {
  kind: number;
  pubkey: string;
  /** The value of the event's "d" tag. */
  identifier: string;
  relay?: string;
}

export const Nip33 = {
  getEventCoordinates([name, coordinates = '', relay]: string[]): EventCoordinates {
    if (name !== 'a') throw new Unreadable("not a 'a' tag");
    const [, kind, pubkey, identifier] = /^(-?\d+):([^:]*):(.*)$/s.exec(coordinates) ?? [];
    if (pubkey === undefined || identifier === undefined) {
      throw new Unreadable('The tag does not name an event');
    }
    return { kind: Number(kind), pubkey, identifier, ...(relay !== undefined && { relay }) };
  },
};

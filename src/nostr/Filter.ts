import type { Event } from './Event.ts';

/** Which events a subscription asks for. What is left out does not matter. */
export interface Filter {
  ids?: string[];
  authors?: string[];
  kinds?: number[];
  '#e'?: string[];
  '#p'?: string[];
  '#P'?: string[];
  '#d'?: string[];
  '#t'?: string[];
  '#h'?: string[];
  '#bolt11'?: string[];
  since?: number;
  until?: number;
  limit?: number;
  search?: string;
}

export const Filter = {
  /** Returns whether the event matches, whatever its time: relays may go by the time at which they got it. */
  fits(filter: Filter, { id, pubkey, kind, tags }: Event): boolean {
    const { ids = [id], authors = [pubkey], kinds = [kind] } = filter;
    if (!ids.includes(id) || !authors.includes(pubkey) || !kinds.includes(kind)) return false;
    return Object.entries(filter).every(
      ([field, wanted]) =>
        !field.startsWith('#') ||
        tags.some(([name, value]) => `#${name}` === field && wanted.includes(value)),
    );
  },
};

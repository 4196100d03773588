/** Events that expire: https://github.com/nostr-protocol/nips/blob/master/40.md */
import { currentUnixTimestampSeconds } from '../currentUnixTimestampSeconds.ts';
import type { Event } from '../Event.ts';

export const Nip40 = {
  /** In seconds. Nothing if the tag holds no number. */
  getExpiration({ tags }: Pick<Event, 'tags'>): number | undefined {
    const [, time = ''] = tags.find(([name]) => name === 'expiration') ?? [];
    return /^-?\d+$/.test(time) ? Number(time) : undefined;
  },

  expired(event: Pick<Event, 'tags'>): boolean {
    const expiration = Nip40.getExpiration(event) ?? 0;
    return expiration > 0 && expiration < currentUnixTimestampSeconds();
  },
};

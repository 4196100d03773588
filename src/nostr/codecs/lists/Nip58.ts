/** The badges that somebody shows: https://github.com/nostr-protocol/nips/blob/master/58.md */
import type { Event } from '../../Event.ts';
import { Unreadable } from '../../Unreadable.ts';
import { Nip33 } from '../identifiers/Nip33.ts';
import { tagValue } from '../reading.ts';

export interface BadgeAward {
  awardId: string;
  /** The name of the badge among those of its creator. */
  identifies?: string;
  creator?: string;
  relay?: string;
}

const PROFILE_BADGES = 30008;

export const Nip58 = {
  getProfileBadges({ kind, tags }: Event): BadgeAward[] {
    if (kind !== PROFILE_BADGES || tags[0]?.[0] !== 'd') {
      throw new Unreadable(`${kind} is not nip58(Profile Badge) compatible`);
    }
    const badges = new Map<string, BadgeAward>();
    for (let i = 1; i < tags.length; i += 2) {
      const badge = Nip58.tagsToBadge(tags[i], tags[i + 1]);
      if (badge) badges.set(badge.awardId, badge);
    }
    return [...badges.values()];
  },

  /** A badge is named by two tags, one for what it is and one for its award. */
  tagsToBadge(badge: string[] = [], award: string[] = []): BadgeAward | undefined {
    if (badge[0] !== 'a' || award[0] !== 'e') return undefined;
    const { identifier, pubkey } = Nip33.getEventCoordinates(badge);
    return { awardId: tagValue(award), identifies: identifier, creator: pubkey, relay: award[2] };
  },
};

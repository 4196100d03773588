import type { OpenCircle } from '../circle/OpenCircle.ts';
import { newRecord } from '../common/database/recordType.ts';
import { BadgeDBISAR } from './BadgeDBISAR.ts';

/** The badges that the operator gives people. */
export class BadgesHelper {
  constructor(private readonly circle: OpenCircle) {}

  /** Stores the operator's badges, except for those that their creator has described since: that is newer. */
  async init(): Promise<void> {
    const { database, needs } = this.circle;
    const { extendedFeatures, publisherKey = '' } = needs.operator;
    const published = await database.find(BadgeDBISAR, 'WHERE createTime > 0');
    const newer = new Set(published.map(({ badgeID }) => badgeID));
    for (const badge of extendedFeatures?.badges ?? []) {
      if (newer.has(badge.badgeId)) continue;
      const record = newRecord(BadgeDBISAR, {
        badgeID: badge.badgeId,
        d: badge.identifies,
        name: badge.badgeName,
        description: badge.description,
        image: badge.badgeImageUrl,
        thumb: badge.thumbUrl,
        creator: publisherKey,
      });
      database.saveToDB(BadgeDBISAR, record);
    }
  }
}

import { expect } from 'vitest';
import { localFeatures, localOperator } from '../../../dev/localOperator.ts';
import { test } from '../../../tests/clients/clients.ts';
import { Person } from '../../../tests/clients/Person.ts';
import { newRecord, put } from '../common/database/recordType.ts';
import { BadgeDBISAR } from './BadgeDBISAR.ts';

const badge = (identifies: string) => ({
  badgeId: identifies.repeat(64),
  identifies,
  badgeName: `Badge ${identifies}`,
  description: 'Has helped',
  badgeImageUrl: 'https://example.org/a.png',
  thumbUrl: 'https://example.org/b.png',
});

test('the badges of the operator are there, each in its newest version', async ({ peers }) => {
  const features = { ...localFeatures(peers.fileUrl), badges: ['a', 'b'].map(badge) };
  const publisherKey = 'c'.repeat(64);
  const operator = { ...localOperator(peers), publisherKey, extendedFeatures: features };
  const ann = await Person.signUp(operator);
  await ann.enterCircle(peers.relayUrl);
  const published = { badgeID: 'a'.repeat(64), name: 'Published', createTime: 1 };
  await ann.core.circle.database.write(put(BadgeDBISAR, newRecord(BadgeDBISAR, published)));
  await ann.enterCircle(peers.relayUrl);
  expect(await ann.core.circle.database.find(BadgeDBISAR, 'ORDER BY badgeID')).toMatchObject([
    published,
    { badgeID: 'b'.repeat(64), d: 'b', name: 'Badge b', creator: publisherKey, createTime: 0 },
  ]);
  await ann.leaveCircle();
});

import { expect, test } from 'vitest';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { Nip9 } from './Nip9.ts';

test('a deletion names the events and gives no reason', async () => {
  const event = await Nip9.encode({ eventIds: ['first', 'second'] }, await newSigner());
  expect(event).toMatchObject({
    kind: 5,
    tags: [
      ['e', 'first'],
      ['e', 'second'],
    ],
    content: '',
  });
  expect(Nip9.tagsToList([['p', 'bob'], ...event.tags])).toEqual(['first', 'second']);
});

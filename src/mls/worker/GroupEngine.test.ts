import { describe, expect } from 'vitest';
import { test } from '../../../tests/support/Phone.ts';

describe('messages', () => {
  test('arrive both ways, in any order, and once', async ({ ann, bob }) => {
    const group = await ann.createGroup([bob]);
    const [one, two, three] = [
      await ann.say(group, '1'),
      await ann.say(group, '2'),
      await ann.say(group, '3'),
    ];
    expect(await bob.hear(three)).toEqual(['3']);
    expect((await bob.hear(one, two)).sort()).toEqual(['1', '2']);
    expect(await bob.hear(one, two, three)).toEqual([]);
    expect(await ann.hear(await bob.say(group, 'ho'))).toEqual(['ho']);
  });
});

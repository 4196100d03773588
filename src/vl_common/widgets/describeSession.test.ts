import { expect, test, vi } from 'vitest';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { getDefaultSession } from '../hub/ChatSessionModelISAR.ts';
import { describeSession } from './describeSession.ts';

test('a row looks up only those whom it names', () => {
  const keyOf = (i: number) => i.toString(16).padStart(64, '0');
  const getUserNotifier = vi.fn((key: string) => new ValueNotifier(newUser(key)));
  const people = Array.from({ length: 900 }, (_, i) => `nostr:${Nip19.encodePubkey(keyOf(i))}`);
  const row = { ...getDefaultSession(1, 'chat', ''), content: people.join(' '), isWritten: true };
  expect(describeSession(row, (key) => key, { getUserNotifier })).toMatch(/^@npub1.*…$/);
  expect(getUserNotifier.mock.calls.length).toBeLessThan(100);
});

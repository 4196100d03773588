import { expect, test } from 'vitest';
import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { type Notice, noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { describeNotice } from './describeNotice.ts';

/** All people are named like their keys. */
const account = {
  getUserNotifier: (name: string) => new ValueNotifier({ ...newUser('0'.repeat(64)), name }),
};
const text = (key: string, { userName = '', groupName = '', count = '0' } = {}) =>
  key === 'vl_common.comma'
    ? ', '
    : [key.replace('vl_chat.', ''), userName, groupName, Number(count)].filter(Boolean).join(': ');
const describe = (notice: Notice) => describeNotice(noticeContent.write(notice), text, account);

test.each<[Notice, string]>([
  [{ kind: 'removed' }, 'removed_from_group'],
  [{ kind: 'joined', people: ['Ann', 'Bob'] }, 'users_joined_group: Ann, Bob'],
  [{ kind: 'joined', people: ['Ann left the group'] }, 'user_joined_group: Ann left the group'],
  [{ kind: 'left', people: ['نور', 'Bob'] }, 'users_left_group: \u2068نور\u2069, \u2068Bob\u2069'],
  [{ kind: 'renamed', people: ['Ann'], groupName: 'Trip' }, 'user_renamed_group: Ann: Trip'],
  [{ kind: 'joined', people: [...'123456789'] }, 'users_joined_group: 1, 2, 3, 4, 5…'],
  [{ kind: 'left', people: ['👋'.repeat(9000)] }, `user_left_group: ${'👋'.repeat(40)}…`],
  [{ kind: 'photosNotOpened', files: ['a.jpg', ''] }, 'photos_not_opened: 2'],
])('%j', (notice, shown) => {
  expect(describe(notice)).toBe(shown);
});

test('a notice of an older version stays as it was written, whatever the names in it', () => {
  const notice = 'Friends of who left the group  joined the group';
  expect(describeNotice(notice, text, account)).toBe(notice);
});

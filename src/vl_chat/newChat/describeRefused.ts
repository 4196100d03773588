import type { Account } from '../../chatcore/account/Account.ts';
import { noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { describeNotice } from '../../vl_common/widgets/describeNotice.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';

/** Returns a text about those whom the relay has not let into a group, or nothing if all the invited are in it. */
export function describeRefused(
  { members }: GroupDBISAR,
  invited: readonly string[],
  text: Localized['text'],
  account: Account,
): string | undefined {
  const people = invited.filter((pubkey) => !members.includes(pubkey));
  if (!people.length) return undefined;
  return describeNotice(noticeContent.write({ kind: 'notInvited', people }), text, account);
}

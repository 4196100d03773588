import type { Account } from '../../chatcore/account/Account.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { getUserShowName } from './getUserShowName.ts';
import { listNames } from './listNames.ts';
import { shortenName } from './shorten.ts';

const MOST_NAMES = 5;

/** Returns the names of people for a sentence: "Ann, Bob". Of many only the first ones are named. */
export function namePeople(
  people: readonly string[],
  text: Localized['text'],
  account: Pick<Account, 'getUserNotifier'>,
): string {
  const names = people
    .slice(0, MOST_NAMES)
    .map((pubKey) => shortenName(getUserShowName(account.getUserNotifier(pubKey).value)));
  const listed = listNames(names, text);
  return people.length > MOST_NAMES ? `${listed}…` : listed;
}

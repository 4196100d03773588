import type { Account } from '../../chatcore/account/Account.ts';
import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';
import { createModuleActionURI } from '../../vl_common/scheme/moduleActionLink.ts';
import { getPublicName } from '../../vl_common/utils/getUserShowName.ts';
import { templateMetaData } from './customMessage.ts';

/** Returns the content of a card that shows a person, for a text that is their key or a link to them. */
export async function tryDecodeNostrScheme(
  text: string,
  account: Account,
): Promise<string | undefined> {
  const { pubkey = '' } = decodeProfile(text.trim()) ?? {};
  const known = await account.getUserInfo(pubkey);
  if (!known) return undefined;
  if (!known.lastUpdatedTime) await account.profile.reloadProfileFromRelay(pubkey);
  const user = account.getUserNotifier(pubkey).value;
  const { about: subTitle, picture: icon } = user;
  const link = createModuleActionURI(pubkey);
  return templateMetaData({ title: getPublicName(user), subTitle, icon, link });
}

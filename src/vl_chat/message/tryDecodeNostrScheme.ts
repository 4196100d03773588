import type { Account } from '../../chatcore/account/Account.ts';
import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';
import { createModuleActionURI } from '../../vl_common/scheme/moduleActionLink.ts';
import { getPublicName } from '../../vl_common/utils/getUserShowName.ts';
import { templateMetaData } from './customMessage.ts';

/** For a text that is somebody's key or a link to them: the content of a message that shows them as a card. */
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

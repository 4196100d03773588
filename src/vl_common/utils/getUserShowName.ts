import { shortEncodedPubkey, type UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';

/** What people read wherever somebody is named. */
export function getUserShowName({ nickName, name, pubKey }: UserDBISAR): string {
  return nickName.trim() || name.trim() || shortEncodedPubkey(pubKey);
}

/** For texts that others get: what the user calls somebody is for their own eyes. */
export function getPublicName(user: UserDBISAR): string {
  return getUserShowName({ ...user, nickName: '' });
}

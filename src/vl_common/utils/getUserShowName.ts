import { shortEncodedPubkey, type UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';

/** What people read wherever somebody is named. */
export function getUserShowName({ nickName, name, pubKey }: UserDBISAR): string {
  return nickName.trim() || name.trim() || shortEncodedPubkey(pubKey);
}

/** For texts that others read: the user's own name for somebody is private. */
export function getPublicName(user: UserDBISAR): string {
  return getUserShowName({ ...user, nickName: '' });
}

import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';

/** Whether somebody's names or their key contain what is searched for, which is in small letters. */
export function isFoundBy(wanted: string, user: UserDBISAR, npub: string): boolean {
  return [user.name, user.nickName, npub].some((text) => text.toLowerCase().includes(wanted));
}

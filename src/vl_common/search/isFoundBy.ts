import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { searchable } from './searchable.ts';

/** Whether somebody's names or their key contain what is searched for, which is `searchable`. */
export function isFoundBy(wanted: string, user: UserDBISAR, npub: string): boolean {
  return [user.name, user.nickName, npub].some((text) => searchable(text).includes(wanted));
}

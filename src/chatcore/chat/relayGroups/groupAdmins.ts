import { asList, asText, parseJson } from '../../../nostr/checked.ts';
import type { GroupActionKind } from '../../../nostr/codecs/chats/GroupActionKind.ts';
import { GroupAdmin } from '../../../nostr/codecs/chats/GroupAdmin.ts';
import type { RelayGroupDBISAR } from './RelayGroupDBISAR.ts';

type Group = Pick<RelayGroupDBISAR, 'adminsString'>;

/** How a group's record keeps its admins. */
export function groupAdminsToString(admins: readonly GroupAdmin[]): string {
  return JSON.stringify(admins.map(GroupAdmin.toJson));
}

/** Returns the admins, or nobody when they cannot be read. */
export function adminsOf({ adminsString }: Group): GroupAdmin[] {
  try {
    return asList(parseJson(adminsString)).map((admin) =>
      GroupAdmin.fromJson(asList(admin).map(asText)),
    );
  } catch {
    return [];
  }
}

export function isAdmin(group: Group, pubkey: string): boolean {
  return adminsOf(group).some((admin) => admin.pubkey === pubkey);
}

export function hasPermission(group: Group, pubkey: string, action: GroupActionKind): boolean {
  const admin = adminsOf(group).find((one) => one.pubkey === pubkey);
  return admin?.permissions.some(({ kind }) => kind === action.kind) ?? false;
}

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { isPaidRelay } from '../../chatcore/circle/hosted/isPaidRelay.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { MeshChatUserHelper } from '../../vl_common/search/MeshChatUserHelper.ts';
import type { User, UserList } from '../../vl_common/search/UserList.ts';

/**
 * Whom the user can write to: in a hosted circle its members, without a relay those who are near, elsewhere everybody who
 * has given them a key for it. The excluded are never offered, however people search.
 */
export async function loadPeople(
  list: UserList,
  core: ChatCoreManager,
  excluded: readonly string[] = [],
): Promise<void> {
  const { account, circle, groups } = core;
  const show = async (pubkeys: readonly string[]) => {
    const users = pubkeys.map((pubkey) => account.getUserNotifier(pubkey));
    await list.fill(users, excluded);
    // Whoever has not been met yet gets a name soon.
    await account.getUserInfos([...pubkeys]);
  };
  if (!circle.hasRelay) {
    const users = MeshChatUserHelper.getCurrentUsers(core).map((user) => new ValueNotifier(user));
    return list.fill(users, excluded);
  }
  if (!isPaidRelay(circle.relay, circle.needs.operator))
    return show(await groups.keyPackages.store.getAllUsersWithLocalKeyPackages());
  const known = core.tenant.info.value?.members.map(({ pubkey }) => pubkey) ?? [];
  await show(known);
  const members = await core.circleMembers.listMembers();
  if (!members.length) return;
  // The list is kept, or whoever is new would be missing as soon as there is no network.
  if (new Set([...known, ...members]).size > known.length) core.tenant.makeSure();
  await show(members);
}

/** Those of `found` who can be written to. */
export async function whoCanBeReached(
  found: readonly User[],
  { groups }: ChatCoreManager,
): Promise<User[]> {
  const reachable = new Set(await groups.keyPackages.store.getAllUsersWithLocalKeyPackages());
  return found.filter(({ value }) => reachable.has(value.pubKey));
}

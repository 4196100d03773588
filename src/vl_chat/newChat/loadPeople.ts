import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { MeshChatUserHelper } from '../../vl_common/search/MeshChatUserHelper.ts';
import type { User, UserList } from '../../vl_common/search/UserList.ts';

/**
 * Fills a list with the people whom the user can write to: in a hosted circle its members, without a relay those who
 * are near, elsewhere all who have given the user a key for it. Whoever comes later is added. Searching never finds the excluded.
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
    // Some names may not be known yet.
    await account.getUserInfos([...pubkeys]);
  };
  if (!circle.hasRelay) {
    const users = MeshChatUserHelper.getCurrentUsers(core).map((user) => new ValueNotifier(user));
    return list.fill(users, excluded);
  }
  if (!circle.isHosted) {
    const { store } = groups.keyPackages;
    const showReachable = async () => show(await store.getAllUsersWithLocalKeyPackages());
    list.fillAgainWhen(store.newest, showReachable);
    return showReachable();
  }
  const { info } = core.tenant;
  const known = () => info.value?.members.map(({ pubkey }) => pubkey) ?? [];
  list.fillAgainWhen(info, () => show(known()));
  await show(known());
  const members = await core.circleMembers.listMembers();
  if (!members.length) return;
  // The list is stored then: otherwise new members would be missing without a network.
  if (members.some((member) => !known().includes(member))) core.tenant.makeSure();
  await show(members);
}

/** Returns those of `found` whom the user can write to. */
export async function whoCanBeReached(
  found: readonly User[],
  { groups }: ChatCoreManager,
): Promise<User[]> {
  const reachable = new Set(await groups.keyPackages.store.getAllUsersWithLocalKeyPackages());
  return found.filter(({ value }) => reachable.has(value.pubKey));
}

import { useEffect, useState } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp, useCore } from '../vl_common/VLApp.ts';

/**
 * Returns the key of whom the user has come to know last, by an invitation or in a group, or null. Nothing is returned
 * until it is read, which happens anew when a page opens or closes: it may be the one on which the user was to write to
 * them. In a hosted circle people find everybody without an invitation.
 */
export function useLastFriend(): string | null | undefined {
  const { account, circle, groups } = useCore();
  const pages = useNotifier(useApp().navigator.stack.entries);
  const [friend, setFriend] = useState<string | null>();
  useEffect(() => {
    const find = async () => {
      if (circle.isHosted) return null;
      const people = await groups.keyPackages.store.getAllUsersWithLocalKeyPackages();
      const isFriend = (pubkey: string) =>
        pubkey !== account.currentPubKey && !account.blockList.inBlockList(pubkey);
      return people.find(isFriend) ?? null;
    };
    find().then(setFriend, (error) => {
      console.error(error);
      setFriend(null);
    });
  }, [account, circle, groups, pages]);
  return friend;
}

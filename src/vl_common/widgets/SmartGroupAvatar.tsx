import { useEffect, useState } from 'react';
import type { Account } from '../../chatcore/account/Account.ts';
import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { Groups } from '../../chatcore/chat/privateGroups/Groups.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';
import styles from './SmartGroupAvatar.module.css';
import { VLUserAvatar } from './VLUserAvatar.tsx';

interface SmartGroupAvatarProps {
  size: string;
  groupId: string;
  core: {
    account: Pick<Account, 'getUserNotifier'>;
    groups: Pick<Groups, 'getPrivateGroupNotifier' | 'getAllGroupMembers'>;
  };
}

/** How many members it shows. */
export const MOST_FACES = 9;

/** The first members of a group in one square. Until they are known, the group's initials. */
export function SmartGroupAvatar({ size, groupId, core }: SmartGroupAvatarProps) {
  const { account, groups } = core;
  const group = useNotifier(groups.getPrivateGroupNotifier(groupId));
  const [loaded, setLoaded] = useState<{ groupId: string; members: UserDBISAR[] }>();

  useEffect(() => {
    let isLate = false;
    groups.getAllGroupMembers(groupId).then((members) => {
      if (!isLate) setLoaded({ groupId, members });
    }, console.error);
    return () => {
      isLate = true;
    };
  }, [groups, groupId, group]);

  const members = loaded?.groupId === groupId ? loaded.members.slice(0, MOST_FACES) : [];
  if (!members.length) {
    return (
      <BaseAvatarWidget
        size={size}
        name={group.name}
        id={groupId}
        defaultImage="icon_group_default"
      />
    );
  }
  // A bit less than a half or a third: Firefox rounds up, and those that don't fit would stand below each other.
  const share = members.length < 3 ? 0.66 : members.length < 5 ? 0.498 : 0.332;
  return (
    <span
      className={members.length === 2 ? styles.pair : styles.grid}
      style={{ width: size, height: size }}
    >
      {members.map(({ pubKey }) => (
        <Member
          key={pubKey}
          size={`calc(${size} * ${share})`}
          user={account.getUserNotifier(pubKey)}
        />
      ))}
    </span>
  );
}

function Member({ size, user }: { size: string; user: ValueNotifier<UserDBISAR> }) {
  return <VLUserAvatar size={size} user={useNotifier(user)} />;
}

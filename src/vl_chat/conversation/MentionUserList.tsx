import { useEffect, useState } from 'react';
import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { ChatMentionHandler } from '../handler/ChatMentionHandler.ts';
import styles from './MentionUserList.module.css';

/** More rows than are visible. To draw hundreds with each key would take a slow phone too long. */
const FIRST = 8;

/** The members who fit to the "@" that is being typed. A tap names one of them. */
export function MentionUserList({ mentionHandler }: { mentionHandler: ChatMentionHandler }) {
  const { candidates, mentionUserListOnPressed, showUserListIfNeeded } = mentionHandler;
  const users = useNotifier(candidates);
  const [drawn, setDrawn] = useState(FIRST);
  useEffect(() => {
    document.addEventListener('selectionchange', showUserListIfNeeded);
    return () => document.removeEventListener('selectionchange', showUserListIfNeeded);
  }, [showUserListIfNeeded]);
  if (!users.length) return null;
  return (
    <ul className={styles.list} onScroll={() => setDrawn((count) => count + FIRST)}>
      {users.slice(0, drawn).map((user) => (
        <li key={user.pubKey}>
          <Candidate user={user} onTap={() => mentionUserListOnPressed(user)} />
        </li>
      ))}
    </ul>
  );
}

function Candidate({ user, onTap }: { user: UserDBISAR; onTap: () => void }) {
  return (
    <button
      type="button"
      className={styles.row}
      // The field keeps the focus, and the phone its keyboard.
      onPointerDown={(event) => event.preventDefault()}
      onClick={onTap}
    >
      <VLUserAvatar size={Adapt.px(24)} user={user} />
      <KnText.bodyMedium maxLines={1} dir="auto">
        {getUserShowName(user)}
      </KnText.bodyMedium>
      <span className={styles.address}>
        <KnText.bodyMedium maxLines={1} colorToken={ColorToken.onSurfaceVariant}>
          {user.dns}
        </KnText.bodyMedium>
      </span>
    </button>
  );
}

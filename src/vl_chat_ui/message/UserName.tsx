import { KnText } from '../../vl_common/component/KnText.tsx';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { UIUser } from '../models/UIUser.ts';
import styles from './UserName.module.css';

/** The name above the first of somebody's messages. Screen readers skip it: `Byline` says it with each message. */
export function UserName({ user }: { user: UIUser }) {
  const name = getUserShowName(useNotifier(user.profileRecord));
  return (
    <div className={styles.name} aria-hidden>
      <KnText.bodySmall maxLines={1} dir="auto">
        {name}
      </KnText.bodySmall>
    </div>
  );
}

import { KnText } from '../../vl_common/component/KnText.tsx';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { UIUser } from '../models/UIUser.ts';
import styles from './UserName.module.css';

/** Above the first of somebody's messages. A screen reader hears the name with each of them. */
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

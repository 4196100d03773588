import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import type { InputMoreItem } from './InputMoreItem.ts';
import styles from './InputMorePage.module.css';

/** The entries of the "+" below the field, where there is room for two rows of four. */
export function InputMorePage({ moreItems }: { moreItems: readonly InputMoreItem[] }) {
  return (
    <div className={styles.page}>
      {moreItems.map(({ id, title, icon, action }) => (
        <button key={id} type="button" className={styles.item} onClick={action}>
          <span className={styles.icon}>
            <KnIcon icon={icon} size={Adapt.px(24)} />
          </span>
          <KnText.bodyMedium maxLines={1}>{title()}</KnText.bodyMedium>
        </button>
      ))}
    </div>
  );
}

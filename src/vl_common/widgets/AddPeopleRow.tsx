import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { IconName } from '../component/image/images.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { ListRow } from '../component/list/ListRow.tsx';
import styles from './AddPeopleRow.module.css';

interface AddPeopleRowProps {
  icon?: IconName;
  label: string;
  onTap: () => void;
}

/** A row above or below people in a list: a tap adds more of them. */
export function AddPeopleRow({ icon = 'person_add', label, onTap }: AddPeopleRowProps) {
  return (
    <ListRow
      leading={
        <span className={styles.icon}>
          <KnIcon icon={icon} />
        </span>
      }
      title={<KnText.bodyLarge colorToken={ColorToken.primary}>{label}</KnText.bodyLarge>}
      onTap={onTap}
    />
  );
}

import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { ListRow } from '../component/list/ListRow.tsx';
import styles from './AddPeopleRow.module.css';

/** Stands among the rows of people, and brings more of them. */
export function AddPeopleRow({ label, onTap }: { label: string; onTap: () => void }) {
  return (
    <ListRow
      leading={
        <span className={styles.icon}>
          <KnIcon icon="person_add" />
        </span>
      }
      title={<KnText.bodyLarge colorToken={ColorToken.primary}>{label}</KnText.bodyLarge>}
      onTap={onTap}
    />
  );
}

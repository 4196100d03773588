import type { ReactNode } from 'react';
import { KnProgressIndicator } from '../component/KnProgressIndicator.tsx';
import { KnText } from '../component/KnText.tsx';
import { KnSectionListView } from '../component/list/KnSectionListView.tsx';
import type { User, UserList } from '../search/UserList.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useText } from '../utils/useText.ts';
import styles from './FoundPeople.module.css';
import { peopleRows } from './peopleSections.tsx';

interface FoundPeopleProps {
  list: UserList;
  toRow: (user: User) => ReactNode;
  /** What people can do if nobody is found. */
  action?: ReactNode;
}

/** Shows whom a search has found, or that it has found nobody. */
export function FoundPeople({ list, toRow, action }: FoundPeopleProps) {
  const { results, state } = useNotifier(list.result);
  const query = useNotifier(list.query);
  const text = useText();
  if (results.length) return <KnSectionListView items={[{ items: peopleRows(results, toRow) }]} />;
  if (state === 'searching')
    return (
      <div className={styles.center}>
        <KnProgressIndicator.circular />
      </div>
    );
  if (state !== 'completed') return null;
  return (
    <div className={styles.center}>
      <KnText.bodyLarge textAlign="center">
        {text('vl_chat.no_results_for', { query })}
      </KnText.bodyLarge>
      {action}
    </div>
  );
}

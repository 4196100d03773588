import type { ReactNode } from 'react';
import { useNotifier } from '../../utils/useNotifier.ts';
import { KnIcon } from '../KnIcon.tsx';
import { KnText } from '../KnText.tsx';
import { ListRow } from './ListRow.tsx';
import type { SelectedItemModel } from './ListViewItem.ts';

interface SelectedRowProps {
  item: SelectedItemModel;
  isEditing: boolean;
  leading: ReactNode;
  title: ReactNode;
  subtitle: ReactNode;
}

export function SelectedRow({ item, isEditing, ...parts }: SelectedRowProps) {
  const isChosen = useNotifier(item.selected$) === item.value;

  function choose() {
    if (isChosen) return;
    if (item.onTap) item.onTap();
    else item.selected$.value = item.value;
  }

  return (
    <ListRow
      {...parts}
      title={parts.subtitle ? parts.title : <KnText.bodyLarge>{parts.title}</KnText.bodyLarge>}
      trailing={isChosen && <KnIcon icon="icon_selected" />}
      isChosen={isChosen}
      onTap={isEditing ? undefined : choose}
    />
  );
}

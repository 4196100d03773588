import { type ReactNode, useId } from 'react';
import { useNotifier } from '../../utils/useNotifier.ts';
import { KnSwitch } from '../input/KnSwitch.tsx';
import { ListRow } from './ListRow.tsx';
import type { SwitcherItemModel } from './ListViewItem.ts';

interface SwitcherRowProps {
  item: SwitcherItemModel;
  leading: ReactNode;
  title: ReactNode;
  subtitle: ReactNode;
}

export function SwitcherRow({ item: { value$, onChanged }, ...parts }: SwitcherRowProps) {
  const value = useNotifier(value$);
  const titleId = useId();

  function change(newValue: boolean) {
    if (onChanged) onChanged(newValue);
    else value$.value = newValue;
  }

  const control = <KnSwitch value={value} onChanged={change} aria-labelledby={titleId} />;
  return <ListRow {...parts} titleId={titleId} trailing={control} />;
}

import type { ReactNode } from 'react';
import type { IconName } from '../image/images.ts';
import { KnPopupMenu } from './KnPopupMenu.tsx';

/** Something that can be done with a row. */
export interface ItemAction {
  id: string;
  label: string;
  icon: IconName;
  isDestructive?: boolean;
  onTap: () => void;
}

/** A row whose long press shows what can be done with it. */
export function KnListTileActions({
  actions,
  children,
}: {
  actions: readonly ItemAction[];
  children: ReactNode;
}) {
  const items = actions.map(({ id, label, ...item }) => ({ title: label, ...item }));
  return (
    <KnPopupMenu trigger="longPress" items={items}>
      {children}
    </KnPopupMenu>
  );
}

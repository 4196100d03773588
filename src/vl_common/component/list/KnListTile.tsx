import { ColorToken } from '../../../vl_theme/ColorToken.ts';
import { KnPlatformStyle } from '../../../vl_theme/KnPlatformStyle.ts';
import { useText } from '../../utils/useText.ts';
import { KnIconButton } from '../button/KnIconButton.tsx';
import { KnIcon } from '../KnIcon.tsx';
import { ListRow } from './ListRow.tsx';
import type { ListViewItem } from './ListViewItem.ts';
import { SelectedRow } from './SelectedRow.tsx';
import { SwitcherRow } from './SwitcherRow.tsx';
import { ValueText } from './ValueText.tsx';

interface KnListTileProps {
  item: ListViewItem;
  /** Rows take no taps while they are edited; only their delete button does. */
  isEditing?: boolean;
  /** Makes the row deletable. */
  onDelete?: (item: ListViewItem) => void;
}

/** Draws the row that an item describes. */
export function KnListTile({ item, isEditing = false, onDelete }: KnListTileProps) {
  if (item.kind === 'custom' && item.customWidget) return item.customWidget;
  const parts = partsOf(item);
  if (isEditing && onDelete) {
    const button = <DeleteButton onTap={() => onDelete(item)} />;
    if (KnPlatformStyle.isMaterial) return <ListRow {...parts} trailing={button} />;
    return (
      <ListRow
        {...parts}
        leading={
          <>
            {button}
            {parts.leading}
          </>
        }
      />
    );
  }
  switch (item.kind) {
    case 'label': {
      const value = item.value$ && <ValueText value$={item.value$} />;
      return (
        <ListRow {...parts} trailing={value} onTap={isEditing ? undefined : item.onTap} leadsOn />
      );
    }
    case 'custom':
      return (
        <ListRow
          {...parts}
          trailing={item.trailing}
          onTap={isEditing ? undefined : item.onTap}
          leadsOn={item.leadsOn ?? !item.trailing}
        />
      );
    case 'switcher':
      return <SwitcherRow {...parts} item={item} />;
    case 'selected':
      return <SelectedRow {...parts} item={item} isEditing={isEditing} />;
  }
}

function partsOf(item: ListViewItem) {
  const texts = {
    leading: item.icon && <KnIcon icon={item.icon} />,
    title: item.title,
    subtitle: item.subtitle,
  };
  if (item.kind !== 'custom') return texts;
  return {
    leading: item.leading ?? texts.leading,
    title: item.titleWidget ?? texts.title,
    subtitle: item.subtitleWidget ?? texts.subtitle,
  };
}

function DeleteButton({ onTap }: { onTap: () => void }) {
  const text = useText();
  return (
    <KnIconButton
      icon="indeterminate_check_box"
      label={text('vl_common.remove')}
      color={ColorToken.error}
      onTap={onTap}
    />
  );
}

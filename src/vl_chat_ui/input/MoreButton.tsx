import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnPopupMenu } from '../../vl_common/component/overlay/KnPopupMenu.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import type { InputMoreItem } from './InputMoreItem.ts';
import styles from './MoreButton.module.css';

/** The "+", which opens a menu with all that can be sent beside texts. */
export function MoreButton({ items }: { items: readonly InputMoreItem[] }) {
  const text = useText();
  return (
    <KnPopupMenu
      trigger="tap"
      label={text('vl_chat_ui.input_more')}
      items={items.map(({ title, icon, action }) => ({ title: title(), icon, onTap: action }))}
    >
      <span className={styles.icon}>
        <KnIcon icon="chat_more_icon" size="1.5rem" color="currentColor" />
      </span>
    </KnPopupMenu>
  );
}

import { Adapt } from '../../utils/Adapt.ts';
import type { DrawingName, IconName } from '../image/images.ts';
import { KnIcon } from '../KnIcon.tsx';
import styles from './KnIconButton.module.css';

interface KnIconButtonProps {
  /** Without it the button is disabled, but keeps the focus: most buttons are disabled only while they work. */
  onTap?: () => void;
  icon: IconName | DrawingName;
  /** Says what the button does, for screen readers. */
  label: string;
  iconSize?: string;
  color?: string;
}

/** An icon to tap. The button is twice as wide as the icon, so that a finger finds it. */
export function KnIconButton(props: KnIconButtonProps) {
  const { onTap, icon, label, iconSize = Adapt.px(24), color = 'currentColor' } = props;
  const side = `calc(2 * ${iconSize})`;
  return (
    <button
      type="button"
      data-acts={icon === 'arrow_back' ? 'back' : ''}
      className={styles.button}
      style={{ width: side, height: side }}
      aria-label={label}
      aria-disabled={!onTap || undefined}
      onClick={onTap}
    >
      <KnIcon icon={icon} size={iconSize} color={color} />
    </button>
  );
}

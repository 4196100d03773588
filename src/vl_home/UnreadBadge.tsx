import { useText } from '../vl_common/utils/useText.ts';
import styles from './UnreadBadge.module.css';

interface UnreadBadgeProps {
  unreadCount: number;
  isMute?: boolean;
}

/** A muted chat always has a dot instead of a number. */
export function UnreadBadge({ unreadCount, isMute }: UnreadBadgeProps) {
  const text = useText();
  if (isMute) return <span className={styles.dot} role="img" aria-label={text('vl_home.muted')} />;
  if (!unreadCount) return null;
  const count = unreadCount > 99 ? '99+' : String(unreadCount);
  return (
    <span
      className={styles.badge}
      dir="ltr"
      role="img"
      aria-label={text('vl_home.unread', { count })}
    >
      {text('vl_common.number', { number: count })}
    </span>
  );
}

import type { CSSProperties, ReactNode } from 'react';
import styles from './KnButton.module.css';

interface PushButtonProps {
  /** Without it the button is disabled, but keeps the focus: most buttons are disabled only while they work. */
  onTap?: () => void;
  /** A text, or whatever takes its place. */
  children: ReactNode;
  /** As wide as there is room. */
  expanded?: boolean;
  /** `Adapt.px(48)` */
  height?: string;
  padding?: string;
}

interface FilledButtonProps extends PushButtonProps {
  /** Replaces the brand's gradient. */
  backgroundColor?: string;
  foregroundColor?: string;
}

interface TextButtonProps extends PushButtonProps {
  color?: string;
}

function PushButton({
  kind,
  onTap,
  children,
  expanded,
  height,
  padding,
  style,
}: PushButtonProps & { kind: string | undefined; style?: CSSProperties }) {
  return (
    <button
      type="button"
      data-acts
      className={`${styles.button} ${kind} ${expanded ? styles.expanded : ''}`}
      style={{ minHeight: height && `max(${height}, 44px)`, padding, ...style }}
      aria-disabled={!onTap || undefined}
      onClick={onTap}
    >
      {typeof children === 'string' ? <span className={styles.label}>{children}</span> : children}
    </button>
  );
}

export function FilledButton({ backgroundColor, foregroundColor, ...button }: FilledButtonProps) {
  const color = foregroundColor ?? (backgroundColor && 'var(--on-primary)');
  const style = button.onTap && { background: backgroundColor, color };
  return <PushButton {...button} kind={styles.filled} style={style} />;
}

export function TextButton({ color, ...button }: TextButtonProps) {
  return <PushButton {...button} kind={styles.text} style={button.onTap && { color }} />;
}

export function TonalButton(props: PushButtonProps) {
  return <PushButton {...props} kind={styles.tonal} />;
}

export function OutlinedButton(props: PushButtonProps) {
  return <PushButton {...props} kind={styles.outlined} />;
}

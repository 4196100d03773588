import type { CSSProperties, ReactNode } from 'react';
import { KnBackButton } from './KnBackButton.tsx';
import styles from './KnButton.module.css';
import { KnIconButton } from './KnIconButton.tsx';

interface PushButtonProps {
  /** A button without one is disabled. */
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
  /** In place of the brand's gradient. */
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
      className={`${styles.button} ${kind} ${expanded ? styles.expanded : ''}`}
      style={{ minHeight: height, padding, ...style }}
      disabled={!onTap}
      onClick={onTap}
    >
      {typeof children === 'string' ? <span className={styles.label}>{children}</span> : children}
    </button>
  );
}

function Filled({ backgroundColor, foregroundColor, ...button }: FilledButtonProps) {
  const color = foregroundColor ?? (backgroundColor && 'var(--on-primary)');
  const style = button.onTap && { background: backgroundColor, color };
  return <PushButton {...button} kind={styles.filled} style={style} />;
}

function Text({ color, ...button }: TextButtonProps) {
  return <PushButton {...button} kind={styles.text} style={button.onTap && { color }} />;
}

/** All push buttons of the app. */
export const KnButton = {
  filled: Filled,
  tonal: (props: PushButtonProps) => <PushButton {...props} kind={styles.tonal} />,
  outlined: (props: PushButtonProps) => <PushButton {...props} kind={styles.outlined} />,
  text: Text,
  icon: KnIconButton,
  back: KnBackButton,
};

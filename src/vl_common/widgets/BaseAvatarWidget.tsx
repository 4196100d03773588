import { CommonImage } from '../component/image/CommonImage.tsx';
import type { DrawingName } from '../component/image/images.ts';
import { avatarGradient } from './avatarGradient.ts';
import { avatarInitials } from './avatarInitials.ts';
import styles from './BaseAvatarWidget.module.css';

interface BaseAvatarWidgetProps {
  /** `Adapt.px(40)` */
  size: string;
  /** Gives the initials. */
  name?: string;
  /** Chooses the colours: whoever keeps it keeps them. */
  id?: string;
  /** For a name without letters. */
  defaultImage: DrawingName;
  /** Otherwise the picture has rounded corners. */
  isCircular?: boolean;
  onTap?: () => void;
}

export function BaseAvatarWidget(props: BaseAvatarWidgetProps) {
  const { size, name = '', id = name, defaultImage, isCircular = true, onTap } = props;
  const initials = avatarInitials(name);
  const box = { width: size, height: size };
  const picture = initials ? (
    <span
      aria-hidden
      className={styles.initials}
      style={{ ...box, fontSize: `calc(0.4 * ${size})`, background: avatarGradient(id) }}
    >
      {initials}
    </span>
  ) : (
    <span className={isCircular ? styles.round : styles.rounded} style={box}>
      <CommonImage name={defaultImage} size={size} />
    </span>
  );
  if (!onTap) return picture;
  return (
    <button type="button" className={styles.button} aria-label={name} onClick={onTap}>
      {picture}
    </button>
  );
}

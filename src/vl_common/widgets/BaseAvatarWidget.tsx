import { CommonImage } from '../component/image/CommonImage.tsx';
import type { DrawingName } from '../component/image/images.ts';
import { avatarGradient } from './avatarGradient.ts';
import { avatarInitials } from './avatarInitials.ts';
import styles from './BaseAvatarWidget.module.css';
import { usePicture } from './usePicture.ts';

interface BaseAvatarWidgetProps {
  /** `Adapt.px(40)` */
  size: string;
  /** The initials are made of it. */
  name?: string;
  /** The id of the person or group. The colours depend on it, so they stay the same when the name changes. */
  id?: string;
  /** The address of a picture. Without one, and while it is loaded, the initials are shown. */
  picture?: string;
  /** Is shown if the name has no letters. */
  defaultImage: DrawingName;
  /** A circle. Without it the picture has rounded corners. */
  isCircular?: boolean;
  onTap?: () => void;
  /** Screen readers and the keyboard skip the button, since what it leads to has another one. */
  isForFingers?: boolean;
}

export function BaseAvatarWidget(props: BaseAvatarWidgetProps) {
  const { size, name = '', id = name, picture, defaultImage, isCircular = true } = props;
  const { onTap, isForFingers } = props;
  const { address, onError } = usePicture({
    url: picture,
    owner: id,
    thumbnail: Math.round(80 * devicePixelRatio),
  });
  const initials = avatarInitials(name);
  const box = { width: size, height: size };
  const shape = isCircular ? styles.round : styles.rounded;
  const placeholder = initials ? (
    <span
      aria-hidden
      className={styles.initials}
      style={{ ...box, fontSize: `calc(0.4 * ${size})`, background: avatarGradient(id) }}
    >
      {initials}
    </span>
  ) : (
    <span className={shape} style={box}>
      <CommonImage name={defaultImage} size={size} />
    </span>
  );
  const avatar = address ? (
    <img
      className={`${shape} ${styles.picture}`}
      src={address}
      alt=""
      decoding="async"
      onError={onError}
      style={box}
    />
  ) : (
    placeholder
  );
  if (!onTap) return avatar;
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={name}
      aria-hidden={isForFingers}
      tabIndex={isForFingers ? -1 : undefined}
      onClick={onTap}
    >
      {avatar}
    </button>
  );
}

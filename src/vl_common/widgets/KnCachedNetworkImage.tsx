import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import type { PictureSource } from '../files/Pictures.ts';
import styles from './KnCachedNetworkImage.module.css';
import { usePicture } from './usePicture.ts';

interface KnCachedNetworkImageProps extends PictureSource {
  /** Describes the picture for screen readers. */
  alt: string;
  fit?: 'cover' | 'contain';
  width?: string;
  height?: string;
}

/** A picture from a server, encrypted or not. While it is loaded, a sign says so in its place. */
export function KnCachedNetworkImage(props: KnCachedNetworkImageProps) {
  const { alt, fit = 'cover', width, height, ...source } = props;
  const { address, error, onError } = usePicture(source);
  if (address) {
    return (
      <img
        className={styles.picture}
        src={address}
        alt={alt}
        decoding="async"
        onError={onError}
        style={{ width, height, objectFit: fit }}
      />
    );
  }
  const hasFailed = error !== undefined || !source.url;
  return (
    <span className={styles.place} role="img" aria-label={alt} style={{ width, height }}>
      <KnIcon
        icon={hasFailed ? 'error' : 'image'}
        color={hasFailed ? ColorToken.error : ColorToken.onSurfaceVariant}
      />
    </span>
  );
}

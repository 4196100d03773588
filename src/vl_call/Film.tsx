import { type RefObject, useEffect, useRef } from 'react';
import styles from './Film.module.css';

interface FilmProps {
  ref?: RefObject<HTMLVideoElement | null>;
  stream: MediaStream | undefined;
  /** As in a mirror, where people know themselves. */
  isMirrored?: boolean;
}

/** What a camera sees. The sound comes from `playSound`. */
export function Film({ ref, stream, isMirrored }: FilmProps) {
  const own = useRef<HTMLVideoElement>(null);
  const video = ref ?? own;
  useEffect(() => {
    if (video.current) video.current.srcObject = stream ?? null;
  }, [video, stream]);
  const look = `${styles.film} ${isMirrored ? styles.mirrored : ''}`;
  return <video ref={video} className={look} autoPlay muted playsInline />;
}

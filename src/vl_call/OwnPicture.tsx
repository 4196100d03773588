import { type PointerEvent, useRef } from 'react';
import { Film } from './Film.tsx';
import styles from './OwnPicture.module.css';

interface OwnPictureProps {
  stream: MediaStream | undefined;
  /** The frame keeps its place while there is no picture. */
  isHidden: boolean;
}

/** What the other one sees of the user. A finger can move it. */
export function OwnPicture({ stream, isHidden }: OwnPictureProps) {
  /** Where in the picture the finger is. */
  const grip = useRef({ x: 0, y: 0 });

  function take(event: PointerEvent<HTMLElement>) {
    const { currentTarget, clientX, clientY, pointerId } = event;
    const { left, top } = currentTarget.getBoundingClientRect();
    grip.current = { x: clientX - left, y: clientY - top };
    currentTarget.setPointerCapture(pointerId);
  }

  /** The style sheet keeps the picture on the screen. */
  function move({ clientX, clientY, currentTarget, pointerId }: PointerEvent<HTMLElement>) {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    currentTarget.style.setProperty('--x', `${clientX - grip.current.x}px`);
    currentTarget.style.setProperty('--y', `${clientY - grip.current.y}px`);
  }

  return (
    <div className={styles.picture} hidden={isHidden} onPointerDown={take} onPointerMove={move}>
      <Film stream={stream} isMirrored />
    </div>
  );
}

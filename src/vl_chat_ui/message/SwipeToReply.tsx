import { type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './SwipeToReply.module.css';

const THRESHOLD = 60;
/** After that distance the row follows the finger more slowly. */
const RESISTANCE = 0.3;
/** More than a long press allows, so that the two never come together. */
const TREMOR = 12;

interface SwipeToReplyProps {
  /** The message's id, by which `ChatList` finds the row. */
  id: string;
  /** Without it the row does not move. */
  onSwipe?: () => void;
  children: ReactNode;
}

interface Drag {
  readonly x: number;
  readonly y: number;
  distance: number;
  hasTicked: boolean;
}

/** A row that people can swipe to the left to answer its message. */
export function SwipeToReply({ id, onSwipe, children }: SwipeToReplyProps) {
  const drag = useRef<Drag>(undefined);
  const [phase, setPhase] = useState<'rest' | 'dragging' | 'returning'>('rest');

  function onPointerDown({ clientX: x, clientY: y, button, isPrimary }: PointerEvent) {
    const isFinger = button === 0 && isPrimary;
    drag.current = isFinger && onSwipe ? { x, y, distance: 0, hasTicked: false } : undefined;
  }

  function onPointerMove(event: PointerEvent<HTMLElement>) {
    const { clientX, clientY, buttons, currentTarget: row, pointerId } = event;
    const { current } = drag;
    if (!current || buttons === 0) return;
    const distance = Math.max(0, current.x - clientX);
    if (!row.hasPointerCapture(pointerId)) {
      const isScroll = Math.abs(current.y - clientY) > TREMOR;
      if (isScroll) drag.current = undefined;
      if (isScroll || distance < TREMOR) return;
      row.setPointerCapture(pointerId);
      setPhase('dragging');
    }
    follow(row, current, distance);
  }

  function onLostPointerCapture({ target, currentTarget: row }: PointerEvent<HTMLElement>) {
    // An element inside the row may have followed the finger itself: that was no swipe.
    if (target !== row) return;
    if (drag.current && drag.current.distance >= THRESHOLD) onSwipe?.();
    drag.current = undefined;
    setPhase('returning');
    row.style.setProperty('--distance', '0px');
  }

  return (
    <div
      data-id={id}
      className={`${styles.row} ${styles[phase] ?? ''}`}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerCancel={() => {
        drag.current = undefined;
      }}
      onLostPointerCapture={onLostPointerCapture}
      onTransitionEnd={() => setPhase('rest')}
    >
      {children}
      {phase !== 'rest' && (
        <div className={styles.icon}>
          <KnIcon
            icon="icon_message_swipe_quote"
            size={Adapt.px(16)}
            color={ColorToken.onSecondaryContainer}
          />
        </div>
      )}
    </div>
  );
}

function follow(row: HTMLElement, drag: Drag, distance: number): void {
  drag.distance = distance;
  if (distance >= THRESHOLD && !drag.hasTicked) {
    drag.hasTicked = true;
    navigator.vibrate?.(10);
  }
  const shown = Math.min(distance, THRESHOLD + (distance - THRESHOLD) * RESISTANCE);
  row.style.setProperty('--distance', `${shown}px`);
  row.style.setProperty('--progress', `${Math.min(1, distance / THRESHOLD)}`);
}

import { type PointerEvent, type SyntheticEvent, useRef } from 'react';
import type { VoiceRecorder } from './VoiceRecorder.ts';

interface Hold {
  recorder: VoiceRecorder;
  onDown: () => void;
  onUp: () => void;
}

/** Returns the props of a button that people hold while they talk. It follows the finger also outside of the button. */
export function useHold({ recorder, onDown, onUp }: Hold) {
  const finger = useRef<{ id: number; y: number }>(null);
  const isHeldBy = ({ pointerId }: PointerEvent) => finger.current?.id === pointerId;
  const ends = (end: () => void) => (event: PointerEvent) => {
    if (!isHeldBy(event)) return;
    finger.current = null;
    end();
  };
  return {
    // The page would scroll with the finger, or show a menu, and both end the press.
    style: { touchAction: 'none' },
    onContextMenu: (event: SyntheticEvent) => event.preventDefault(),
    onPointerDown(event: PointerEvent) {
      event.preventDefault();
      const { button, currentTarget, pointerId } = event;
      // If another button took this one's place meanwhile, the end of the last press was not reported.
      const isHeld = finger.current && currentTarget.hasPointerCapture(finger.current.id);
      if (isHeld || button) return;
      currentTarget.setPointerCapture(pointerId);
      finger.current = { id: pointerId, y: event.clientY };
      onDown();
    },
    onPointerMove(event: PointerEvent) {
      if (finger.current && isHeldBy(event)) recorder.move(finger.current.y - event.clientY);
    },
    onPointerUp: ends(onUp),
    onPointerCancel: ends(() => recorder.interrupt()),
    onLostPointerCapture: ends(() => recorder.interrupt()),
  };
}

import { type RefObject, useEffect, useState } from 'react';

/** In milliseconds. */
const STANDSTILL = 2000;

/** Returns whether new pictures keep coming: the last one stays when the other camera is switched off. */
export function useMoves(film: RefObject<HTMLVideoElement | null>): boolean {
  const [moves, setMoves] = useState(false);

  useEffect(() => {
    const { current: video } = film;
    if (!video) return;
    let timer = 0;
    const look = () => {
      setMoves(true);
      clearTimeout(timer);
      timer = window.setTimeout(() => setMoves(false), STANDSTILL);
      next = video.requestVideoFrameCallback(look);
    };
    let next = video.requestVideoFrameCallback(look);
    return () => {
      clearTimeout(timer);
      video.cancelVideoFrameCallback(next);
    };
  }, [film]);

  return moves;
}

import { type RefObject, useEffect, useState } from 'react';

/** In milliseconds. */
const STANDSTILL = 2000;

/** Whether new pictures keep coming: a camera that is switched off over there leaves its last one. */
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

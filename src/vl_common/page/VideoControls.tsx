import { useEffect, useRef, useState } from 'react';
import { KnIcon } from '../component/KnIcon.tsx';
import { Adapt } from '../utils/Adapt.ts';
import { useText } from '../utils/useText.ts';
import { formatDuration } from '../utils/VLDateUtils.ts';
import type { VideoOptions } from './CommonVideoPage.tsx';
import styles from './VideoControls.module.css';

const HIDING_DELAY = 3000;
/** Events of the player that may change what the controls show. */
const NEWS = ['play', 'pause', 'timeupdate', 'durationchange', 'seeking'];

interface VideoControlsProps extends VideoOptions {
  player: HTMLVideoElement;
  onClose: () => void;
  onSave: () => void;
}

/** A tap on the film pauses or continues it. While it plays the controls disappear after a moment. */
export function VideoControls(props: VideoControlsProps) {
  const { player, hidingDelay = HIDING_DELAY, pauseTitle, onClose, onSave } = props;
  const text = useText();
  const [, setNews] = useState(0);
  const [lastUse, setLastUse] = useState(0);
  const [isIdle, setIdle] = useState(false);
  const [isDragging, setDragging] = useState(false);
  const bar = useRef<HTMLDivElement>(null);
  const { paused, currentTime } = player;
  const duration = Number.isFinite(player.duration) ? player.duration : 0;
  const isVisible = paused || isDragging || !isIdle;

  useEffect(() => {
    const tell = () => setNews((count) => count + 1);
    for (const event of NEWS) player.addEventListener(event, tell);
    return () => {
      for (const event of NEWS) player.removeEventListener(event, tell);
    };
  }, [player]);

  useEffect(() => {
    setIdle(false);
    const timer = setTimeout(() => {
      if (!bar.current?.querySelector(':focus-visible')) setIdle(true);
    }, hidingDelay);
    return () => clearTimeout(timer);
  }, [lastUse, paused, isDragging, hidingDelay]);

  function toggle() {
    if (player.paused) void player.play().catch(() => {});
    else player.pause();
    setLastUse(Date.now());
  }

  function drag(isBeginning: boolean) {
    setDragging(isBeginning);
    if (isBeginning) player.pause();
    else void player.play().catch(() => {});
  }

  const clock = (seconds: number) => text('vl_common.number', { number: formatDuration(seconds) });
  const button = (key: string, icon: Parameters<typeof KnIcon>[0]['icon'], onClick: () => void) => (
    <button type="button" aria-label={text(key)} onClick={onClick}>
      <KnIcon icon={icon} size={Adapt.px(30)} />
    </button>
  );
  return (
    <>
      <button
        type="button"
        aria-label={text('vl_common.message_type_video')}
        className={styles.film}
        onClick={toggle}
      />
      <div ref={bar} className={`${styles.controls} ${isVisible ? '' : styles.hidden}`}>
        {pauseTitle && (
          <button type="button" className={styles.entry} onClick={() => player.pause()}>
            <KnIcon icon="live_tv" size={Adapt.px(24)} />
            {pauseTitle}
          </button>
        )}
        <div className={styles.times}>
          <span>{clock(currentTime)}</span>
          <input
            type="range"
            aria-label={text('vl_common.video_position')}
            aria-valuetext={clock(currentTime)}
            min={0}
            max={duration}
            step="any"
            value={currentTime}
            style={{ '--played': `${(100 * currentTime) / (duration || 1)}%` } as object}
            onPointerDown={() => drag(true)}
            onPointerUp={() => drag(false)}
            onPointerCancel={() => drag(false)}
            onChange={({ target }) => {
              player.currentTime = Number(target.value);
              setLastUse(Date.now());
            }}
          />
          <span>{clock(duration)}</span>
        </div>
        <div className={styles.buttons}>
          {button('vl_common.close', 'close', onClose)}
          {paused && !isDragging
            ? button('vl_common.play_video', 'video_palyer_icon', toggle)
            : button('vl_common.pause_video', 'video_stop_icon', toggle)}
          {button('vl_common.save_video', 'icon_download', onSave)}
        </div>
      </div>
    </>
  );
}

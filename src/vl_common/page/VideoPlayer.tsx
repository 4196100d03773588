import { useContext, useEffect, useRef, useState } from 'react';
import { KnButton } from '../component/button/KnButton.tsx';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnProgressIndicator } from '../component/KnProgressIndicator.tsx';
import { KnText } from '../component/KnText.tsx';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { ClosePageContext } from '../component/page/ClosePageContext.ts';
import type { FilmSource } from '../files/Films.ts';
import { saveFilm } from '../media/saveFilm.ts';
import { useStatusBarColor } from '../navigator/useStatusBarColor.ts';
import { Adapt } from '../utils/Adapt.ts';
import { useText } from '../utils/useText.ts';
import { useApp, useCore } from '../VLApp.ts';
import type { VideoOptions } from './CommonVideoPage.tsx';
import { type FilmState, playFilm } from './playFilm.ts';
import { VideoControls } from './VideoControls.tsx';
import styles from './VideoPlayer.module.css';

interface VideoPlayerProps extends VideoOptions {
  film: FilmSource;
}

/** See `CommonVideoPage`. The page is dark in both themes, like the gallery of photos. */
export function VideoPlayer({ film, isLooping, ...options }: VideoPlayerProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const closePage = useContext(ClosePageContext);
  const page = useRef<HTMLDivElement>(null);
  const [player, setPlayer] = useState<HTMLVideoElement | null>(null);
  const [state, setState] = useState<FilmState>('loading');
  const [hasBegun, setBegun] = useState(false);
  if (state === 'ready' && !hasBegun) setBegun(true);
  useStatusBarColor('#000');

  useEffect(() => {
    if (player) return playFilm(player, app.client.filesOf(core), film, setState);
  }, [player, app, core, film]);

  useEffect(() => {
    const giveWay = () => player?.pause();
    const begin = () => {
      if (app.client.mediaTurn.take(giveWay)) return;
      giveWay();
      CommonToast.show(app.overlays, app.localized.text('vl_chat.wait_for_call'));
    };
    player?.addEventListener('play', begin);
    return () => player?.removeEventListener('play', begin);
  }, [player, app]);

  useEffect(() => () => void leaveFullScreen(), []);

  async function toggleFullScreen() {
    if (document.fullscreenElement) return leaveFullScreen();
    await page.current?.requestFullscreen();
    await turnScreen();
  }

  const hasFailed = state === 'lost' || state === 'foreign';
  const save = () => void saveFilm(app, core, film);
  const close = () => closePage?.();
  return (
    <div ref={page} className={styles.page} data-dark>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody writes subtitles for what they send to a friend */}
      <video
        ref={setPlayer}
        className={styles.film}
        hidden={hasFailed}
        loop={isLooping}
        playsInline
      />
      {state === 'loading' && (
        <div className={styles.notice}>
          <KnProgressIndicator.circular size={Adapt.px(30)} />
          {!hasBegun && <KnText.labelLarge>{text('vl_common.loading')}</KnText.labelLarge>}
        </div>
      )}
      {hasFailed && (
        <div className={styles.notice} role="alert">
          <KnText.labelLarge textAlign="center">
            {text(state === 'lost' ? 'vl_common.video_not_loaded' : 'vl_common.video_is_foreign')}
          </KnText.labelLarge>
          {state === 'foreign' && (
            <KnButton.tonal onTap={save}>{text('vl_common.save_video')}</KnButton.tonal>
          )}
        </div>
      )}
      {player && hasBegun && !hasFailed ? (
        <VideoControls {...options} player={player} onClose={close} onSave={save} />
      ) : (
        <button
          type="button"
          className={styles.close}
          aria-label={text('vl_common.close')}
          onClick={close}
        >
          <KnIcon icon="close" size={Adapt.px(30)} />
        </button>
      )}
      {hasBegun && !hasFailed && document.fullscreenEnabled && (
        <button
          type="button"
          className={styles.turn}
          aria-label={text('vl_common.full_screen')}
          onClick={() => void toggleFullScreen()}
        >
          <KnIcon icon="video_screen_icon" size={Adapt.px(30)} />
        </button>
      )}
    </div>
  );
}

/** Turns the screen where the browser lets a page do so, as on some phones. */
async function turnScreen(): Promise<void> {
  const { orientation } = screen;
  const wanted = orientation.type.startsWith('portrait') ? 'landscape' : 'portrait';
  const lock: unknown = Reflect.get(orientation, 'lock');
  if (typeof lock === 'function') await lock.call(orientation, wanted).catch(() => {});
}

/** Lets the screen turn with the phone again. */
async function leaveFullScreen(): Promise<void> {
  if (document.fullscreenElement) await document.exitFullscreen();
}

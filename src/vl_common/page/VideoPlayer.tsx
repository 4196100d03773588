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
import { explainFailure } from '../utils/explainFailure.ts';
import { useText } from '../utils/useText.ts';
import { useApp, useCore } from '../VLApp.ts';
import type { VideoOptions } from './CommonVideoPage.tsx';
import { type FilmState, playFilm } from './playFilm.ts';
import { VideoControls } from './VideoControls.tsx';
import styles from './VideoPlayer.module.css';

interface VideoPlayerProps extends VideoOptions {
  /** Has begun in the tap that opens the page. */
  player: HTMLVideoElement;
  film: FilmSource;
}

/** See `CommonVideoPage`. The page is dark in both themes, like the gallery of photos. */
export function VideoPlayer({ player, film, isLooping = false, ...options }: VideoPlayerProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const closePage = useContext(ClosePageContext);
  const place = useRef<HTMLDivElement>(null);
  const [state, setState] = useState<FilmState>('loading');
  const [reason, setReason] = useState('');
  const [hasBegun, setBegun] = useState(false);
  if (state === 'ready' && !hasBegun) setBegun(true);
  useStatusBarColor('#000');

  useEffect(() => {
    player.playsInline = true;
    player.loop = isLooping;
    place.current?.append(player);
    return playFilm(player, app.client.filesOf(core), film, (state, error) => {
      setState(state);
      if (state === 'lost')
        setReason(explainFailure(error, app.localized.text, 'vl_common.video_not_loaded'));
    });
  }, [player, isLooping, app, core, film]);

  useEffect(() => {
    const giveWay = () => player.pause();
    const begin = () => {
      if (app.client.mediaTurn.take(giveWay)) return;
      giveWay();
      CommonToast.show(app.overlays, app.localized.text('vl_chat.wait_for_call'));
    };
    player.addEventListener('play', begin);
    return () => player.removeEventListener('play', begin);
  }, [player, app]);

  useEffect(() => () => void leaveFullScreen(), []);

  useEffect(() => {
    const closeWithKey = ({ key }: KeyboardEvent) => {
      if (key === 'Escape' && !app.overlays.isAnyOpen) closePage?.();
    };
    const first = { capture: true }; // a dialog above the film closes with the same key
    addEventListener('keydown', closeWithKey, first);
    return () => removeEventListener('keydown', closeWithKey, first);
  }, [app, closePage]);

  async function toggleFullScreen() {
    if (document.fullscreenElement) return leaveFullScreen();
    // Not only this page: a call that comes now lies beside it.
    await document.documentElement.requestFullscreen();
    await turnScreen();
  }

  const hasFailed = state === 'lost' || state === 'foreign';
  const isPlayable = hasBegun && !hasFailed;
  const save = () => void saveFilm(app, core, film);
  const close = () => closePage?.();
  return (
    <div className={styles.page} data-dark>
      <div ref={place} className={styles.film} hidden={hasFailed} />
      {state === 'loading' && (
        <div className={styles.notice}>
          <KnProgressIndicator.circular size={Adapt.px(30)} />
          {!hasBegun && <KnText.labelLarge>{text('vl_common.loading')}</KnText.labelLarge>}
        </div>
      )}
      {hasFailed && (
        <div className={styles.notice} role="alert">
          <KnText.labelLarge textAlign="center">
            {state === 'lost' ? reason : text('vl_common.video_is_foreign')}
          </KnText.labelLarge>
          {state === 'foreign' && (
            <KnButton.tonal onTap={save}>{text('vl_common.save_video')}</KnButton.tonal>
          )}
        </div>
      )}
      {isPlayable ? (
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
      {isPlayable && document.fullscreenEnabled && (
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

import { Failure } from '../../platform/Failure.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import type { ServedFile } from '../../platform/PartedFile.ts';
import type { CircleFiles } from '../files/CircleFiles.ts';
import type { FilmSource, Films } from '../files/Films.ts';

/** `lost`: the film cannot be fetched. `foreign`: this device cannot play it. */
export type FilmState = 'loading' | 'ready' | 'lost' | 'foreign';

/** In milliseconds: how long to wait until the next attempt when the network is gone. */
const REPETITION_DELAY = 2000;

/** Plays a film. After the network was gone it continues at the same place. The returned function ends it. */
export function playFilm(
  player: HTMLVideoElement,
  files: CircleFiles,
  source: FilmSource,
  /** `reason` says why a film is lost. */
  tell: (state: FilmState, reason?: unknown) => void,
): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  let served: ServedFile | undefined;
  let isWhole = false;
  let hasBegun = false;
  let isToPlay = true;
  let place = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopChecking = () => {};

  async function open(how: (films: Films) => Promise<ServedFile>): Promise<void> {
    try {
      const films = await files.films();
      if (signal.aborted) return;
      stopChecking();
      stopChecking = films.falseOnes.subscribe(() => {
        if (!films.falseOnes.value.has(source.url)) return;
        player.pause();
        tell('lost', new Failure('FalseFileError', 'The server has exchanged the film'));
      });
      const opened = await how(films);
      if (signal.aborted) return opened.close();
      served?.close();
      served = opened;
      player.src = opened.address;
      play();
    } catch (error) {
      console.warn('A film cannot be fetched:', error);
      if (signal.aborted) return;
      tell('lost', error);
      const isNetworkLost = nameOfError(error) === 'TypeError'; // as `fetch` calls it
      if (isNetworkLost) timer = setTimeout(begin, REPETITION_DELAY);
    }
  }

  function begin(): void {
    isWhole = false;
    void open((films) => films.open(source));
  }

  function play(): void {
    player.play().catch(() => {}); // the browser may want another tap, and errors have an event of their own
  }

  function goOn(): void {
    player.load();
    player.currentTime = place;
    if (isToPlay) play();
  }

  const on = (event: string, listen: () => void) =>
    player.addEventListener(event, listen, { signal });
  on('play', () => {
    isToPlay = true;
  });
  on('pause', () => {
    if (!player.error) isToPlay = false; // after an error it was not the user who paused
  });
  on('timeupdate', () => {
    if (player.readyState) place = player.currentTime;
  });
  on('loadedmetadata', () => {
    hasBegun = true;
    // A player that cannot decode the picture would play the sound alone.
    if (player.videoWidth) return tell('ready');
    player.pause();
    tell('foreign');
  });
  on('waiting', () => tell('loading'));
  on('playing', () => tell(player.videoWidth ? 'ready' : 'foreign'));
  on('error', () => {
    const isNetworkLost = hasBegun && player.error?.code !== MediaError.MEDIA_ERR_DECODE;
    if (isNetworkLost) {
      tell('loading');
      timer = setTimeout(goOn, REPETITION_DELAY);
    } else if (isWhole) {
      tell('foreign');
    } else {
      isWhole = true;
      void open((films) => films.openWhole(source));
    }
  });
  begin();

  return () => {
    ending.abort();
    clearTimeout(timer);
    stopChecking();
    player.removeAttribute('src');
    player.load(); // or it would go on fetching
    served?.close();
  };
}

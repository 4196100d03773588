import type { FilmSource } from '../files/Films.ts';
import { beginInTap } from '../media/beginInTap.ts';
import type { VLApp } from '../VLApp.ts';

export interface VideoOptions {
  /** The film begins again at its end. */
  isLooping?: boolean;
  /** After how many milliseconds the controls disappear. */
  hidingDelay?: number;
  /** The text of one more button among the controls, which pauses the film. */
  pauseTitle?: string;
}

export const CommonVideoPage = {
  /** Shows a film on the whole screen. To be called in a tap. Resolves when the page is closed. */
  async show({ navigator }: VLApp, film: FilmSource, options: VideoOptions = {}): Promise<void> {
    const player = document.createElement('video');
    beginInTap(player);
    const { VideoPlayer } = await import('./VideoPlayer.tsx');
    const page = <VideoPlayer player={player} film={film} {...options} />;
    await navigator.pushPage(page, 'fullscreenDialog');
  },
};

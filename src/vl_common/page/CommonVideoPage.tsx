import type { FilmSource } from '../files/Films.ts';
import type { VLApp } from '../VLApp.ts';

export interface VideoOptions {
  /** The film begins again at its end. */
  isLooping?: boolean;
  /** In milliseconds: after that the controls leave the film alone. */
  hidingDelay?: number;
  /** Another entry among the controls, which pauses. */
  pauseTitle?: string;
}

export const CommonVideoPage = {
  /** One film on the whole screen. Resolves when people are back. */
  async show({ navigator }: VLApp, film: FilmSource, options: VideoOptions = {}): Promise<void> {
    const { VideoPlayer } = await import('./VideoPlayer.tsx');
    await navigator.pushPage(<VideoPlayer film={film} {...options} />, 'fullscreenDialog');
  },
};

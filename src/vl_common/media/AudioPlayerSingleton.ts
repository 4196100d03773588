import { Failure } from '../../platform/Failure.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { oneForEachStay } from '../utils/oneForEachStay.ts';
import { beginInTap } from './beginInTap.ts';
import type { MediaTurn } from './MediaTurn.ts';

interface Playing {
  /** Names the voice, whatever page shows it. */
  readonly id: string;
  readonly isPaused: boolean;
}

/** Plays the voice messages of a circle, one at a time. It plays on when the user leaves the chat. */
export class AudioPlayerSingleton {
  /** Undefined when nothing plays. */
  readonly playing = new ValueNotifier<Playing | undefined>(undefined);
  /** In seconds. */
  readonly position = new ValueNotifier(0);
  private readonly player = new Audio();

  static readonly of = oneForEachStay((core, turn: MediaTurn) => {
    const player = new AudioPlayerSingleton(turn);
    void core.circle.work.hasLeft.then(player.stop);
    return player;
  });

  private constructor(private readonly turn: MediaTurn) {
    const { player } = this;
    player.ontimeupdate = () => {
      this.position.value = player.currentTime;
    };
    player.onplay = () => this.tell(false);
    player.onpause = () => this.tell(true); // the phone may pause it, too
    player.onended = this.stop;
  }

  /**
   * Plays a voice, or goes on where it was paused. To be called in a tap. Fails when the voice cannot be loaded, or during
   * a call.
   */
  async play(id: string, load: () => Promise<Blob>): Promise<void> {
    if (!this.turn.take(this.pause)) throw new Failure('CallIsOnError', 'The call has the speaker');
    const isCurrent = () => this.playing.value?.id === id;
    try {
      if (!isCurrent()) {
        this.stop();
        beginInTap(this.player);
        this.playing.value = { id, isPaused: false };
        const file = await load();
        if (!isCurrent()) return; // people have chosen another one meanwhile
        this.player.src = URL.createObjectURL(file);
      }
      await this.player.play();
    } catch (error) {
      if (!isCurrent() || nameOfError(error) === 'AbortError') return;
      this.stop();
      throw error;
    }
  }

  readonly pause = (): void => {
    if (this.player.src) this.player.pause();
    else this.stop(); // it is still loading
  };

  readonly stop = (): void => {
    const { player } = this;
    this.playing.value = undefined;
    this.position.value = 0;
    if (!player.src) return;
    URL.revokeObjectURL(player.src);
    player.removeAttribute('src');
    player.load();
  };

  private tell(isPaused: boolean): void {
    const { value: playing } = this.playing;
    if (playing && playing.isPaused !== isPaused) this.playing.value = { ...playing, isPaused };
  }
}

import { PromptToneManager, promptTones } from '../vl_common/media/PromptToneManager.ts';
import type { CallManager } from './CallManager.ts';

/** Plays a tone on both phones while a call rings. */
export function playTones({ current }: CallManager): void {
  const tones = new PromptToneManager();
  const follow = () => {
    const state = current.value?.state.value;
    if (state === 'ringing' || state === 'calling') tones.play(promptTones[state]);
    else tones.stopPlay();
  };
  current.subscribe(() => {
    current.value?.state.subscribe(follow);
    follow();
  });
}

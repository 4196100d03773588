import type { Overlays } from './Overlays.ts';

/** In milliseconds. */
const SHORTEST = 2000;
const PER_LETTER = 60;

/** A short message in the middle of the screen. It disappears after the time that people need to read it. */
export const CommonToast = {
  show(overlays: Overlays, message: string): void {
    const toast = { kind: 'toast', text: message } as const;
    overlays.headsUp.value = toast;
    setTimeout(
      () => {
        if (overlays.headsUp.value === toast) overlays.headsUp.value = undefined;
      },
      Math.max(SHORTEST, message.length * PER_LETTER),
    );
  },
};

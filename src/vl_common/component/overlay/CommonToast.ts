import type { Overlays } from './Overlays.ts';

/** In milliseconds: how long people read one letter. */
const READING = 50;

/** A short message in the middle of the screen, which goes by itself once people have read it. */
export const CommonToast = {
  show(
    overlays: Overlays,
    message: string,
    { duration = Math.max(2000, message.length * READING) } = {},
  ): void {
    const toast = { kind: 'toast', text: message } as const;
    overlays.headsUp.value = toast;
    setTimeout(() => {
      if (overlays.headsUp.value === toast) overlays.headsUp.value = undefined;
    }, duration);
  },
};

import type { Overlays } from './Overlays.ts';

/** A short message in the middle of the screen, which goes by itself. */
export const CommonToast = {
  show(overlays: Overlays, message: string, { duration = 2000 } = {}): void {
    const toast = { kind: 'toast', text: message } as const;
    overlays.headsUp.value = toast;
    setTimeout(() => {
      if (overlays.headsUp.value === toast) overlays.headsUp.value = undefined;
    }, duration);
  },
};

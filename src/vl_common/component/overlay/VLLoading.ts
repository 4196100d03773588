import { LATEST_TAP, type Overlays } from './Overlays.ts';

/** The sign that something is being worked on. It stays until it is dismissed, or until a toast takes its place. */
export const VLLoading = {
  show(overlays: Overlays, status?: string): void {
    overlays.headsUp.value = { kind: 'loading', text: status };
  },

  dismiss(overlays: Overlays): void {
    overlays.headsUp.value = undefined;
  },

  /** Shows the loading sign while `work` runs. The sign is removed before the promise resolves or rejects. */
  async during<Result>(
    overlays: Overlays,
    work: () => Promise<Result>,
    status?: string,
  ): Promise<Result> {
    const sign = { kind: 'loading', text: status } as const;
    const begin = performance.now();
    overlays.headsUp.value = sign;
    overlays.holdSecondTap(); // it would begin the work once more
    try {
      return await work();
    } finally {
      if (overlays.headsUp.value === sign) overlays.headsUp.value = undefined;
      // What the work has changed may have brought another button there.
      if (performance.now() - begin < LATEST_TAP) overlays.holdSecondTap();
    }
  },
};

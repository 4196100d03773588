import { useState } from 'react';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { useApp } from '../VLApp.ts';

/**
 * For buttons: a second tap while the first one is at work does nothing, and people hear what went wrong.
 * `const [isBusy, during] = useOneAtATime();`, then `onTap={() => during(save)}`.
 */
export function useOneAtATime() {
  const { localized, overlays } = useApp();
  const [work] = useState(() => ({ isRunning: false }));
  const [isBusy, setBusy] = useState(false);

  async function during(run: () => Promise<unknown>): Promise<void> {
    if (work.isRunning) return;
    work.isRunning = true;
    setBusy(true);
    try {
      await run();
    } catch (error) {
      CommonToast.show(overlays, explainFailure(error, localized.text));
    } finally {
      work.isRunning = false;
      setBusy(false);
    }
  }

  return [isBusy, during] as const;
}

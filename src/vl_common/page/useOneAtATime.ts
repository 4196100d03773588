import { useState } from 'react';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { useApp } from '../VLApp.ts';

/**
 * For buttons: while the work of a tap goes on, another tap does nothing. If the work fails, people read why.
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

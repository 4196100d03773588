import { isLateChange } from '../../chatcore/common/network/lateChange.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';

/**
 * Changes something for others, under the loading sign. If the relay doesn't answer, the change is kept and goes out later
 * by itself: people read that, and nothing is returned.
 */
export async function sendChange<Result>(
  { localized, overlays }: VLApp,
  change: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await VLLoading.during(overlays, change);
  } catch (error) {
    if (!isLateChange(error)) throw error;
    CommonToast.show(overlays, explainFailure(error, localized.text));
    return undefined;
  }
}

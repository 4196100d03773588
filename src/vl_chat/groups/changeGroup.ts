import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';

/**
 * Changes a group under the loading sign. A change that the relay doesn't answer is kept and goes out later by itself:
 * people read that, and nothing is returned.
 */
export async function changeGroup<Result>(
  { localized, overlays }: VLApp,
  change: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await VLLoading.during(overlays, change);
  } catch (error) {
    const isKept = error instanceof Error && error.name === 'LateChangeError';
    if (!isKept) throw error;
    CommonToast.show(overlays, explainFailure(error, localized.text));
    return undefined;
  }
}

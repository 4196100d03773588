import { LostPartError, loadPart } from '../../platform/loadPart.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import type { VLApp } from '../VLApp.ts';

/** In milliseconds. Nobody has to be told of a shorter wait. */
const UNNOTICED = 300;

/**
 * Loads the page behind a button. On a slow network people see that they have to wait, and read it if the page can't come.
 * Returns nothing then, or when they have gone to another page meanwhile. Where only a new start of the app helps, it
 * starts anew, unless there is a call.
 */
export async function loadForTap<Page extends object>(
  { client, localized, navigator, overlays }: VLApp,
  load: () => Promise<Page>,
): Promise<Page | undefined> {
  const isStillHere = navigator.markPlace();
  const loading = loadPart(load);
  try {
    const page = await inTime(loading, UNNOTICED);
    if (page) return page;
    const late = await VLLoading.during(overlays, () => loading);
    return isStillHere() ? late : undefined;
  } catch (error) {
    const { isCallOn } = client.mediaTurn; // a new start would end the call
    if (error instanceof LostPartError && !isCallOn.value) location.reload();
    else CommonToast.show(overlays, explainFailure(error, localized.text));
    return undefined;
  }
}

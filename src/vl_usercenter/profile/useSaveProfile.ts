import type { Profile } from '../../chatcore/account/profileContent.ts';
import { Failure } from '../../platform/Failure.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { ProfileRefreshUtils } from '../../vl_common/page/ProfileRefreshUtils.ts';
import { sendChange } from '../../vl_common/page/sendChange.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { askForReview } from '../review/askForReview.ts';

/** Returns a function that changes the user's profile. It fails when that is refused. */
export function useSaveProfile() {
  const app = useApp();
  const { profile } = useCore().account;
  return async (changes: Partial<Profile>) => {
    const isUnknown = await VLLoading.during(app.overlays, () => profile.published.isUnknown());
    // People may know best that no other app has anything about them.
    const isAnswered = isUnknown ? await ProfileRefreshUtils.showProfileRefreshDialog(app) : true;
    if (isAnswered === false) throw new Failure('SilentRelayError', 'The public relay is silent');
    const published = await sendChange(app, () => profile.updateProfile(changes));
    if (published) askForReview(app.client);
  };
}

import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { Failure } from '../../platform/Failure.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { askForReview } from '../review/askForReview.ts';

type Changes = Partial<UserDBISAR>;

/** Returns a function that saves a profile. One that no relay has taken stays here: saving it again publishes it. */
export function useSaveProfile() {
  const { client, overlays } = useApp();
  const { account } = useCore();
  return async (changes: Changes | Promise<Changes>) => {
    const published = await VLLoading.during(overlays, async () =>
      account.profile.updateProfile(await changes),
    );
    if (!published)
      throw new Failure('UnpublishedProfileError', 'The relay has not taken the profile');
    askForReview(client);
  };
}

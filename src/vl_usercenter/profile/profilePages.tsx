import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { LONGEST_NAME } from '../../chatcore/common/plainName.ts';
import { Failure } from '../../platform/Failure.ts';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { SingleSettingPage } from '../../vl_common/page/SingleSettingPage.tsx';
import { typedName } from '../../vl_common/utils/typedName.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { askForReview } from '../review/askForReview.ts';

export function NicknameSettingsPage() {
  const text = useText();
  const { account } = useCore();
  const save = useSaveProfile();
  return (
    <SingleSettingPage
      title={text('vl_usercenter.nickname')}
      initialValue={account.me.name}
      maxLength={LONGEST_NAME}
      save={async (value) => {
        const name = typedName(value);
        if (!name) throw new Failure('NoNameError', 'There is no name');
        await save({ name });
      }}
    />
  );
}

export function BioSettingsPage() {
  const text = useText();
  const { account } = useCore();
  const save = useSaveProfile();
  return (
    <SingleSettingPage
      title={text('vl_usercenter.bio')}
      initialValue={account.me.about}
      isMultiline
      save={(about) => save({ about })}
    />
  );
}

/** A profile that no relay has taken is kept here, and saving it again publishes it. */
function useSaveProfile() {
  const { client, overlays } = useApp();
  const { account } = useCore();
  return async (changes: Partial<UserDBISAR>) => {
    const published = await VLLoading.during(overlays, () =>
      account.profile.updateProfile(changes),
    );
    if (!published)
      throw new Failure('UnpublishedProfileError', 'The relay has not taken the profile');
    askForReview(client);
  };
}

import { shortEncodedPubkey } from '../../chatcore/account/UserDBISAR.ts';
import { LONGEST_NAME, plainName } from '../../chatcore/common/plainName.ts';
import { Failure } from '../../platform/Failure.ts';
import { SingleSettingPage } from '../../vl_common/page/SingleSettingPage.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useCore } from '../../vl_common/VLApp.ts';
import { useSaveProfile } from './useSaveProfile.ts';

export function NicknameSettingsPage({ title }: { title?: string }) {
  const text = useText();
  const { name, pubKey } = useCore().account.me;
  const save = useSaveProfile();
  return (
    <SingleSettingPage
      title={title ?? text('vl_usercenter.nickname')}
      label={text('vl_usercenter.nickname')}
      initialValue={name === shortEncodedPubkey(pubKey) ? '' : name}
      maxLength={LONGEST_NAME}
      save={async (value) => {
        const name = plainName(value);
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

import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { LONGEST_NAME, plainName } from '../../chatcore/common/plainName.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { SingleSettingPage } from '../../vl_common/page/SingleSettingPage.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';

/** Gives somebody a name that only the user sees. */
export function UserRemarkSettingsPage({ user }: { user: UserDBISAR }) {
  const text = useText();
  const { overlays } = useApp();
  const { contacts } = useCore();
  return (
    <SingleSettingPage
      title={text('vl_chat.set_user_remark')}
      initialValue={user.nickName}
      maxLength={LONGEST_NAME}
      complaint="vl_chat.update_remark_failed"
      save={async (value) => {
        const nickName = plainName(value);
        await contacts.updateContactNickName(user.pubKey, nickName);
        CommonToast.show(overlays, text('vl_chat.update_remark_success'));
      }}
    />
  );
}

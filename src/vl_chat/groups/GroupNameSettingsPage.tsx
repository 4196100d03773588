import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { LONGEST_NAME, plainName } from '../../chatcore/common/plainName.ts';
import { Failure } from '../../platform/Failure.ts';
import { SingleSettingPage } from '../../vl_common/page/SingleSettingPage.tsx';
import { sendChange } from '../../vl_common/page/sendChange.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';

/** Renames a group for all members. */
export function GroupNameSettingsPage({ group }: { group: GroupDBISAR }) {
  const text = useText();
  const app = useApp();
  const { groups } = useCore();
  const { name, privateGroupId } = group;
  return (
    <SingleSettingPage
      title={text('vl_chat.edit_group_name')}
      initialValue={name}
      maxLength={LONGEST_NAME}
      save={async (value) => {
        const newName = plainName(value);
        if (!newName) throw new Failure('NoGroupNameError', 'A group needs a name');
        await sendChange(app, () => groups.updatePrivateGroupName(privateGroupId, newName));
      }}
    />
  );
}

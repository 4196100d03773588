import { useCallback, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnMultiUserSelector } from '../../vl_common/page/KnMultiUserSelector.tsx';
import type { User, UserList } from '../../vl_common/search/UserList.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { loadPeople } from '../newChat/loadPeople.ts';
import { GroupCreationPage } from './GroupCreationPage.tsx';

/** Lets people choose the members of a new group. */
export function SelectGroupMembersPage() {
  const text = useText();
  const { navigator } = useApp();
  const core = useCore();
  const [selected$] = useState(() => new ValueNotifier<readonly User[]>([]));
  const selected = useNotifier(selected$);
  const fill = useCallback(
    (list: UserList) => loadPeople(list, core, [core.account.currentPubKey]),
    [core],
  );

  const goOn = () => void navigator.pushPage(<GroupCreationPage users={selected} />);

  return (
    <KnMultiUserSelector
      title={text('vl_chat.str_new_group')}
      selected$={selected$}
      fill={fill}
      actions={
        <KnButton.text onTap={selected.length ? goOn : undefined}>
          {text('vl_common.next')}
        </KnButton.text>
      }
    />
  );
}

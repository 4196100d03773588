import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { adminsFirst, adminsOf } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { mayChangeGroup } from '../../chatcore/chat/privateGroups/GroupRole.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { AddPeopleRow } from '../../vl_common/widgets/AddPeopleRow.tsx';
import { NamedHeader } from '../../vl_common/widgets/NamedHeader.tsx';
import { SmartGroupAvatar } from '../../vl_common/widgets/SmartGroupAvatar.tsx';
import { UserRow } from '../../vl_common/widgets/UserRow.tsx';
import { ContactGroupMemberPage } from './ContactGroupMemberPage.tsx';
import { GroupAddMembersPage } from './GroupAddMembersPage.tsx';
import { GroupNameSettingsPage } from './GroupNameSettingsPage.tsx';
import { endingOf, leaveGroup } from './leaveGroup.ts';
import { openMember } from './openMember.tsx';

const MOST_ROWS = 5;

/** Shows the members of a group, and lets the user leave it. Admins change the group here. */
export function GroupInfoPage({ groupId }: { groupId: string }) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const { account, groups } = core;
  const [, during] = useOneAtATime();
  // The same one while the page closes: of a deleted group nothing but a part of its id would be left.
  const [group$] = useState(() => groups.getPrivateGroupNotifier(groupId));
  const group = useNotifier(group$);
  useNotifier(account.getUserNotifier(account.currentPubKey)); // lists the user's groups
  const role = groups.roleIn(group);
  const isAdmin = mayChangeGroup(role);
  const { members, mute, name } = group;
  const mute$ = useMemo(() => new ValueNotifier(mute), [mute]);
  const open = (page: ReactNode) => () => void app.navigator.pushPage(page);

  useEffect(() => {
    account.getUserInfos([...members]).catch(console.error); // names that are not known yet
  }, [account, members]);

  function changeMute(isMuted: boolean) {
    const isIn = members.includes(account.currentPubKey);
    if (isIn && isMuted) groups.muteGroup(groupId);
    if (isIn && !isMuted) groups.unMuteGroup(groupId);
    const outcome = isIn
      ? text('vl_chat.group_mute_operate_success_toast')
      : text('vl_chat.group_mute_no_member_toast');
    CommonToast.show(app.overlays, outcome);
  }

  const nameRow: ListViewItem = {
    kind: 'custom',
    title: text('vl_chat.group_name'),
    subtitleWidget: <KnText.bodyMedium dir="auto">{name || '--'}</KnText.bodyMedium>,
    onTap: isAdmin ? open(<GroupNameSettingsPage group={group} />) : undefined,
  };
  const admins = adminsOf(group);
  const rows = adminsFirst(group)
    .slice(0, MOST_ROWS)
    .map((pubkey) => (
      <UserRow
        key={pubkey}
        user={account.getUserNotifier(pubkey)}
        name={pubkey === account.currentPubKey ? text('vl_chat.you') : undefined}
        note={admins.includes(pubkey) ? text('vl_usercenter.owner') : undefined}
        onTap={() => during(() => openMember(app, core, groupId, pubkey))}
      />
    ));
  if (isAdmin)
    rows.unshift(
      <AddPeopleRow
        key="add"
        label={text('vl_chat.add_member_title')}
        onTap={open(<GroupAddMembersPage groupId={groupId} />)}
      />,
    );
  if (members.length > MOST_ROWS)
    rows.push(
      <AddPeopleRow
        key="all"
        icon="icon_arrow_down"
        label={text('vl_chat.see_all')}
        onTap={open(<ContactGroupMemberPage groupId={groupId} />)}
      />,
    );

  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_chat.group_info')} />}>
      <KnSectionListView
        headerWidget={
          <NamedHeader
            picture={<SmartGroupAvatar size={Adapt.px(80)} groupId={groupId} core={core} />}
            name={name || '--'}
          />
        }
        items={[
          { items: [nameRow] },
          {
            header: text('vl_chat.member_count', { count: String(members.length) }),
            items: rows.map((customWidget) => ({ kind: 'custom', customWidget })),
          },
          {
            items: [
              {
                kind: 'switcher',
                title: text('vl_chat.mute_item'),
                value$: mute$,
                onChanged: changeMute,
              },
            ],
          },
          {
            buttonText: text(endingOf(role).button),
            onTap: () => during(() => leaveGroup(app, core, groupId)),
          },
        ]}
      />
    </KnScaffold>
  );
}

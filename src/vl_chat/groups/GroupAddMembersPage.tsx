import { useCallback, useContext, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { ClosePageContext } from '../../vl_common/component/page/ClosePageContext.ts';
import { KnMultiUserSelector } from '../../vl_common/page/KnMultiUserSelector.tsx';
import { sendChange } from '../../vl_common/page/sendChange.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import type { User, UserList } from '../../vl_common/search/UserList.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { ChatStarter } from '../newChat/ChatStarter.ts';
import { describeRefused } from '../newChat/describeRefused.ts';
import { loadPeople } from '../newChat/loadPeople.ts';

/** Lets an admin add people to a group. */
export function GroupAddMembersPage({ groupId }: { groupId: string }) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const { groups } = core;
  const closePage = useContext(ClosePageContext);
  const { members } = useNotifier(groups.getPrivateGroupNotifier(groupId));
  const [chosen$] = useState(() => new ValueNotifier<readonly User[]>([]));
  // Another admin may have added them meanwhile. Added again, they would get other keys.
  const chosen = useNotifier(chosen$).filter(({ value }) => !members.includes(value.pubKey));
  const [isBusy, during] = useOneAtATime();
  // Whoever is being added stays in the list: without them it says that nobody is left to add.
  const [before, setBefore] = useState(members);
  // Somebody may have been on the way out when the page opened, to be added again on a new phone.
  const stillIn = before.filter((member) => members.includes(member));
  if (stillIn.length < before.length) setBefore(stillIn);
  const fill = useCallback((list: UserList) => loadPeople(list, core, before), [core, before]);

  async function add(): Promise<void> {
    const starter = new ChatStarter(app, core);
    const pubkeys = chosen.map(({ value }) => value.pubKey);
    try {
      const answer = await sendChange(app, async () => ({
        group: await groups.addMembersToPrivateGroup(
          groupId,
          pubkeys,
          starter.onKeyPackageSelection,
        ),
      }));
      if (answer) {
        const { group } = answer;
        if (!group) return starter.tellWhoCannot(pubkeys);
        const refused = describeRefused(group, pubkeys, text, core.account);
        toast(refused ?? text('vl_chat.add_member_success_tips'));
      }
      closePage?.();
    } catch (error) {
      await starter.explain(error, add, 'vl_chat.add_member_fail_tips');
    }
  }

  const toast = (words: string) => CommonToast.show(app.overlays, words);
  const title = text('vl_chat.add_member_title');
  return (
    <KnMultiUserSelector
      title={chosen.length ? `${title} (${chosen.length})` : title}
      selected$={chosen$}
      fill={fill}
      actions={
        chosen.length > 0 && (
          <KnButton.text onTap={isBusy ? undefined : () => during(add)}>
            {text('vl_common.confirm')}
          </KnButton.text>
        )
      }
    />
  );
}

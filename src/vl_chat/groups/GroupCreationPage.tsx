import { useState } from 'react';
import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { LONGEST_NAME, plainName } from '../../chatcore/common/plainName.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnTextField } from '../../vl_common/component/input/KnTextField.tsx';
import { LoseFocusWrap } from '../../vl_common/component/input/LoseFocusWrap.tsx';
import { KnDescription } from '../../vl_common/component/KnDescription.tsx';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import type { User } from '../../vl_common/search/UserList.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { getPublicName } from '../../vl_common/utils/getUserShowName.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { UserRow } from '../../vl_common/widgets/UserRow.tsx';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { ChatStarter } from '../newChat/ChatStarter.ts';
import styles from './GroupCreationPage.module.css';

/** Shows the name and the members of a new group, and creates it. */
export function GroupCreationPage({ users }: { users: readonly User[] }) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const me = core.account.getUserNotifier(core.account.currentPubKey);
  const [proposal] = useState(() => proposeName(users, core.account.me, text));
  const [name$] = useState(() => new ValueNotifier(proposal));
  const [nameError, setNameError] = useState('');
  const [isBusy, during] = useOneAtATime();
  // A chat of two carries the other one's name. Its own is seen only once a third one joins.
  const isChatOfTwo = users.length === 1;

  const create = () =>
    during(async () => {
      const name = plainName(name$.value);
      if (!name) return setNameError(text('vl_chat.group_enter_hint_text'));
      const members = users.map(({ value }) => value.pubKey);
      await new ChatStarter(app, core).createGroup(name, members);
    });

  const rows = [
    <UserRow key="me" user={me} note={text('vl_usercenter.owner')} />,
    ...users.map((user) => <UserRow key={user.value.pubKey} user={user} />),
  ];
  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={text('vl_chat.str_new_group')}
            actions={
              <KnButton.text onTap={isBusy ? undefined : create}>
                {text('vl_chat.create')}
              </KnButton.text>
            }
          />
        }
      >
        <KnSectionListView
          headerWidget={
            isChatOfTwo ? (
              <KnDescription
                text={text('vl_chat.group_needs_three')}
                padding="0 var(--edge) 16px"
              />
            ) : (
              <div className={styles.name}>
                <KnIcon icon="icon_group_default" size={Adapt.px(64)} />
                <KnTextField
                  text$={name$}
                  placeholder={text('vl_chat.group_name_item')}
                  maxLength={LONGEST_NAME}
                  proposal={proposal}
                  textInputAction="done"
                  error={nameError}
                  onChanged={() => setNameError('')}
                  onSubmitted={create}
                />
              </div>
            )
          }
          items={[
            {
              header: text('vl_chat.members_counted', { count: String(users.length + 1) }),
              items: rows.map((customWidget) => ({ kind: 'custom', customWidget })),
            },
          ]}
        />
      </KnScaffold>
    </LoseFocusWrap>
  );
}

function proposeName(users: readonly User[], me: UserDBISAR, text: Localized['text']): string {
  const myName = me.name || text('vl_chat.me');
  const [first] = users;
  return first && users.length === 1
    ? `${getPublicName(first.value)} & ${myName}`
    : text('vl_chat.proposed_group_name', { name: myName });
}

import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { DrawingName, IconName } from '../../vl_common/component/image/images.ts';
import { KnSearch } from '../../vl_common/component/input/KnSearch.tsx';
import { LoseFocusWrap } from '../../vl_common/component/input/LoseFocusWrap.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { openFindPeoplePage } from '../../vl_common/page/FindPeoplePage.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { type User, UserList } from '../../vl_common/search/UserList.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { hasMouse } from '../../vl_common/utils/hasMouse.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized, useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { FoundPeople } from '../../vl_common/widgets/FoundPeople.tsx';
import { peopleSections } from '../../vl_common/widgets/peopleSections.tsx';
import { UserRow } from '../../vl_common/widgets/UserRow.tsx';
import { ContactUserInfoPage } from '../contacts/ContactUserInfoPage.tsx';
import { SelectGroupMembersPage } from '../groups/SelectGroupMembersPage.tsx';
import { ChatStarter } from './ChatStarter.ts';
import { loadPeople, whoCanBeReached } from './loadPeople.ts';

/** Lets people choose whom to write to: somebody known, somebody new, or several. */
export function KnNewMessagePage() {
  const text = useText();
  const core = useCore();
  const [list] = useState(() => new UserList(core, (found) => whoCanBeReached(found, core)));
  const query = useNotifier(list.query);

  const search = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (hasMouse()) search.current?.focus({ preventScroll: true });
  }, []);

  useEffect(() => {
    loadPeople(list, core).catch((error) => console.error('Error loading users:', error));
    return () => list.dispose();
  }, [list, core]);

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={text('vl_chat.str_title_new_message')}
            bottom={
              <KnSearch
                ref={search}
                text$={list.query}
                placeholder={text('vl_common.search_npub_or_username')}
                padding={`${Adapt.px(8)} var(--edge)`}
                onChanged={list.search}
                onSubmitted={list.searchImmediate}
              />
            }
          />
        }
      >
        {query ? <FoundPeople list={list} toRow={toRow} /> : <People list={list} />}
      </KnScaffold>
    </LoseFocusWrap>
  );
}

function People({ list }: { list: UserList }) {
  const menu = useMenu();
  const { currentPubKey } = useCore().account;
  const others = useNotifier(list.users).filter(({ value }) => value.pubKey !== currentPubKey);
  const locale = useLocalized().localeNotifier.value;
  const people = peopleSections(others, toRow, locale);
  return <KnSectionListView items={[{ items: menu }, ...people]} />;
}

function useMenu(): ListViewItem[] {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const [, during] = useOneAtATime();
  const { circle, tenant } = core;
  useNotifier(tenant.info);
  const { modules, navigator, client } = app;
  const showCode = modules.module('vl_usercenter')?.QRCodeDisplayPage;
  const entry = (icon: IconName | DrawingName, title: string, open: () => Promise<unknown>) =>
    ({ kind: 'label', icon, title, onTap: () => during(open) }) as const;

  const newGroup = entry('icon_new_group', text('vl_chat.str_new_group'), () =>
    navigator.pushPage(<SelectGroupMembersPage />),
  );
  const notes = entry('icon_self_chat', text('vl_chat.file_transfer_assistant'), () =>
    new ChatStarter(app, core).openSelfChat(),
  );
  const addFriends = entry('person_add', text('vl_chat.add_friends'), () =>
    openFindPeoplePage(app, 'friend'),
  );
  const invite = entry('share', text('vl_usercenter.invite'), async () => showCode?.());
  const inviteToCircle = entry('share', text('vl_usercenter.invite_to_circle'), async () =>
    showCode?.(client.login.currentCircle),
  );
  if (!circle.isHosted) return [newGroup, addFriends, invite, notes];
  return tenant.isAdministrator ? [newGroup, inviteToCircle, notes] : [newGroup, notes];
}

const toRow = (user: User) => <PersonRow user={user} />;

function PersonRow({ user }: { user: User }) {
  const { navigator } = useApp();
  const { pubKey } = user.value;
  const open = () => void navigator.pushPage(<ContactUserInfoPage pubkey={pubKey} />);
  return <UserRow user={user} showsKey onTap={open} />;
}

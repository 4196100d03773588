import { useEffect, useMemo, useReducer, useState } from 'react';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnSearch } from '../../vl_common/component/input/KnSearch.tsx';
import { LoseFocusWrap } from '../../vl_common/component/input/LoseFocusWrap.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { isFoundBy } from '../../vl_common/search/isFoundBy.ts';
import { searchable } from '../../vl_common/search/searchable.ts';
import type { User } from '../../vl_common/search/UserList.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized, useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { EmptyList } from '../../vl_common/widgets/EmptyList.tsx';
import { peopleSections } from '../../vl_common/widgets/peopleSections.tsx';
import { UserRow } from '../../vl_common/widgets/UserRow.tsx';
import { openMember } from './openMember.tsx';

/** In milliseconds. Names that come within this time are shown together. */
const GATHERING = 100;

/** Lists the members of a group by their names, as in a phone book. */
export function ContactGroupMemberPage({ groupId }: { groupId: string }) {
  const text = useText();
  const core = useCore();
  const { account, groups } = core;
  const { members } = useNotifier(groups.getPrivateGroupNotifier(groupId));
  const users = useMemo(
    () => members.map((member) => account.getUserNotifier(member)),
    [account, members],
  );
  const [query$] = useState(() => new ValueNotifier(''));
  const query = searchable(useNotifier(query$).trim());
  useLateNames(users);

  useEffect(() => {
    account.getUserInfos([...members]).catch(console.error); // names that are not known yet
  }, [account, members]);

  const isFound = ({ value }: User) => isFoundBy(query, value, Nip19.encodePubkey(value.pubKey));
  const shown = query ? users.filter(isFound) : users;
  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={text('vl_chat.members_counted', { count: String(members.length) })}
            bottom={
              <KnSearch
                text$={query$}
                placeholder={text('vl_chat.search_member')}
                padding={`${Adapt.px(16)} var(--edge)`}
              />
            }
          />
        }
      >
        {query && !shown.length ? (
          <EmptyList icon="search">{text('vl_chat.no_search_results')}</EmptyList>
        ) : (
          <Members groupId={groupId} users={shown} />
        )}
      </KnScaffold>
    </LoseFocusWrap>
  );
}

/** Draws the list again when names have come, since they decide its order. Many come at once. */
function useLateNames(users: readonly User[]): void {
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const gather = () => {
      clearTimeout(timer);
      timer = setTimeout(drawAgain, GATHERING);
    };
    const endings = users.map((user) => user.subscribe(gather));
    return () => {
      clearTimeout(timer);
      for (const end of endings) end();
    };
  }, [users]);
}

function Members({ groupId, users }: { groupId: string; users: readonly User[] }) {
  const toRow = (user: User) => <Member groupId={groupId} user={user} />;
  const locale = useLocalized().localeNotifier.value;
  return <KnSectionListView items={peopleSections(users, toRow, locale)} />;
}

function Member({ groupId, user }: { groupId: string; user: User }) {
  const app = useApp();
  const core = useCore();
  const [, during] = useOneAtATime();
  const { about, pubKey } = useNotifier(user);
  const open = () => during(() => openMember(app, core, groupId, pubKey));
  return <UserRow user={user} note={about} showsKey={!about} onTap={open} />;
}

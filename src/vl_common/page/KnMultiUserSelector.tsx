import { type ReactNode, useEffect, useState } from 'react';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnButton } from '../component/button/KnButton.tsx';
import { KnSearch } from '../component/input/KnSearch.tsx';
import { LoseFocusWrap } from '../component/input/LoseFocusWrap.tsx';
import { KnDescription } from '../component/KnDescription.tsx';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnSectionListView } from '../component/list/KnSectionListView.tsx';
import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import { type User, UserList } from '../search/UserList.ts';
import { listedName } from '../search/userSections.ts';
import { Adapt } from '../utils/Adapt.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useLocalized, useText } from '../utils/useText.ts';
import { VLDateUtils } from '../utils/VLDateUtils.ts';
import { useApp, useCore } from '../VLApp.ts';
import { EmptyList } from '../widgets/EmptyList.tsx';
import { FoundPeople } from '../widgets/FoundPeople.tsx';
import { peopleSections } from '../widgets/peopleSections.tsx';
import { UserRow } from '../widgets/UserRow.tsx';
import { VLUserAvatar } from '../widgets/VLUserAvatar.tsx';
import styles from './KnMultiUserSelector.module.css';
import { useOneAtATime } from './useOneAtATime.ts';

interface KnMultiUserSelectorProps {
  title: string;
  /** The buttons for the next step, like "Add". */
  actions: ReactNode;
  /** In the order in which they were chosen. */
  selected$: ValueNotifier<readonly User[]>;
  /** Puts the people into the list who can be chosen. */
  fill: (list: UserList) => Promise<void>;
}

/** A page for choosing several people. */
export function KnMultiUserSelector(props: KnMultiUserSelectorProps) {
  const { title, actions, selected$, fill } = props;
  const text = useText();
  const localized = useLocalized();
  const locale = localized.localeNotifier.value;
  const core = useCore();
  const [list] = useState(() => new UserList(core));
  const users = useNotifier(list.users);
  const query = useNotifier(list.query);
  const selected = useNotifier(selected$);
  // Whoever has sent an invitation seems to have a chat with the user, but can't be chosen before they are in it.
  const areSomeWaiting = useNotifier(core.groups.strangers).size > 0 && !core.circle.isHosted;
  const [isFilled, setFilled] = useState(false);

  useEffect(() => {
    fill(list)
      .catch(console.error)
      .finally(() => setFilled(true));
    return () => list.dispose();
  }, [fill, list]);

  function toggle(user: User) {
    selected$.value = selected.includes(user)
      ? selected.filter((other) => other !== user)
      : [...selected, user];
  }

  const shared = sharedNames(users);
  const toRow = (user: User) => (
    <UserRow
      user={user}
      note={shared.has(listedName(user.value)) ? lastHeard(user, core, localized) : undefined}
      trailing={<Mark isSelected={selected.includes(user)} />}
      isSelected={selected.includes(user)}
      onTap={() => toggle(user)}
    />
  );

  const isNobodyThere = isFilled && !users.length;
  const everybody = isNobodyThere ? (
    <EmptyList icon="icon_new_group" action={!areSomeWaiting && <InviteButton />}>
      {text(areSomeWaiting ? 'vl_chat.join_before_adding' : 'vl_chat.no_contacts_added')}
    </EmptyList>
  ) : (
    <KnSectionListView
      items={peopleSections(users, toRow, locale)}
      footerWidget={
        areSomeWaiting ? (
          <KnDescription.forSectionFooter text={text('vl_chat.join_before_adding')} />
        ) : (
          isFilled && <InviteButton />
        )
      }
    />
  );

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={title}
            actions={actions}
            bottom={
              <KnSearch
                text$={list.query}
                placeholder={text('vl_common.search_npub_or_username')}
                padding={`${Adapt.px(16)} var(--edge)`}
                prefixIcon={selected.length ? <Chips users={selected} onTap={toggle} /> : undefined}
                onChanged={list.search}
                onSubmitted={list.searchImmediate}
              />
            }
          />
        }
      >
        {query ? <FoundPeople list={list} toRow={toRow} action={<InviteButton />} /> : everybody}
      </KnScaffold>
    </LoseFocusWrap>
  );
}

/** Returns the names that several of these people have. */
function sharedNames(users: readonly User[]): Set<string> {
  const names = new Set<string>();
  const shared = new Set<string>();
  for (const { value } of users) {
    const name = listedName(value);
    (names.has(name) ? shared : names).add(name);
  }
  return shared;
}

/**
 * Returns when somebody last wrote to the user alone. Whoever has lost their key comes back as somebody new with the same
 * name, and nobody reads what is written to the old one.
 */
function lastHeard({ value }: User, { groups }: ChatCoreManager, localized: Localized) {
  const chats = groups.chatsOfTwo.joinedWith(value.pubKey);
  const time = Math.max(0, ...chats.map(({ heardTime }) => heardTime));
  return time ? VLDateUtils.convertTimeFormatString2(time, localized) : undefined;
}

/** For whoever misses somebody here. Is there where people come by invitation only. */
function InviteButton() {
  const text = useText();
  const { modules } = useApp();
  const { circle } = useCore();
  const [, during] = useOneAtATime();
  const showCode = modules.module('vl_usercenter')?.QRCodeDisplayPage;
  if (circle.isHosted || !circle.hasRelay || !showCode) return null;
  return (
    <KnButton.text expanded onTap={() => during(() => showCode())}>
      {text('vl_usercenter.invite')}
    </KnButton.text>
  );
}

function Mark({ isSelected }: { isSelected: boolean }) {
  return isSelected ? (
    <KnIcon icon="check_circle" />
  ) : (
    <KnIcon icon="radio_button_unchecked" color={ColorToken.onSurfaceVariant} />
  );
}

/** The newest one stands next to the text. */
function Chips({ users, onTap }: { users: readonly User[]; onTap: (user: User) => void }) {
  return (
    <div className={styles.chips}>
      {users.toReversed().map((user) => (
        <Chip key={user.value.pubKey} user={user} onTap={() => onTap(user)} />
      ))}
    </div>
  );
}

function Chip({ user, onTap }: { user: User; onTap: () => void }) {
  const text = useText();
  const shown = useNotifier(user);
  return (
    <button
      type="button"
      className={styles.chip}
      aria-label={text('vl_common.remove_person', { name: getUserShowName(shown) })}
      onClick={onTap}
    >
      <VLUserAvatar size={Adapt.px(36)} user={shown} />
    </button>
  );
}

import type { ReactNode } from 'react';
import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnText } from '../component/KnText.tsx';
import { ListRow } from '../component/list/ListRow.tsx';
import { listedName } from '../search/userSections.ts';
import { Adapt } from '../utils/Adapt.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { VLUserAvatar } from './VLUserAvatar.tsx';

interface UserRowProps {
  user: ValueNotifier<UserDBISAR>;
  /** Replaces the person's own name, as with "You". */
  name?: string;
  /** Shows the key below the name, to tell apart people with the same name. Screen readers skip its 63 letters. */
  showsKey?: boolean;
  /** What they are here, or what they say about themselves. */
  note?: string;
  trailing?: ReactNode;
  /** A button of its own beside the row. */
  action?: ReactNode;
  /** For a row that can be chosen beside others. */
  isSelected?: boolean;
  onTap?: () => void;
}

/** Somebody in a list. */
export function UserRow(props: UserRowProps) {
  const { user, name, showsKey, note, trailing, action, isSelected, onTap } = props;
  const shown = useNotifier(user);
  return (
    <ListRow
      leading={<VLUserAvatar size={Adapt.px(40)} user={shown} />}
      title={
        <KnText.bodyLarge maxLines={1} dir="auto">
          {name ?? listedName(shown)}
        </KnText.bodyLarge>
      }
      subtitle={
        showsKey ? (
          <span aria-hidden>
            <KnText.bodySmall maxLines={1} dir="auto">
              {Nip19.encodePubkey(shown.pubKey)}
            </KnText.bodySmall>
          </span>
        ) : (
          note && (
            <KnText.bodyMedium maxLines={1} dir="auto">
              {note}
            </KnText.bodyMedium>
          )
        )
      }
      trailing={trailing}
      action={action}
      isPressed={isSelected}
      onTap={onTap}
    />
  );
}

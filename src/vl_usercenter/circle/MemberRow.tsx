import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { UserRow } from '../../vl_common/widgets/UserRow.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { removeMember } from './circleActions.ts';

interface MemberRowProps {
  pubkey: string;
  /** Whether the hosted circle is theirs. */
  isOwner: boolean;
}

/** A member of a circle, whose administrator can remove everybody else. */
export function MemberRow({ pubkey, isOwner }: MemberRowProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const [, during] = useOneAtATime();
  const user = core.account.getUserNotifier(pubkey);
  const note = text(isOwner ? 'vl_usercenter.owner' : 'vl_usercenter.member');
  if (pubkey === core.account.currentPubKey)
    return <UserRow user={user} name={text('vl_usercenter.you_owner')} note={note} />;
  return (
    <UserRow
      user={user}
      note={note}
      action={
        core.tenant.isAdministrator && (
          <KnButton.text
            color={ColorToken.error}
            onTap={() => during(() => removeMember(app, core, user.value))}
          >
            {text('vl_usercenter.remove')}
          </KnButton.text>
        )
      }
      onTap={() => void app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey })}
    />
  );
}

import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { confirmDeleteAccount, confirmLogout } from './accountActions.tsx';

/** For the end of a list: a section to log out, and below it a button that deletes the account. */
export function useWaysOut() {
  const text = useText();
  const app = useApp();
  const [, during] = useOneAtATime();
  return {
    logout: {
      buttonText: text('vl_usercenter.Logout'),
      onTap: () => void during(() => confirmLogout(app)),
    },
    deletion: (
      <KnButton.text
        expanded
        color={ColorToken.error}
        onTap={() => during(() => confirmDeleteAccount(app))}
      >
        {text('vl_usercenter.delete_account')}
      </KnButton.text>
    ),
  };
}

import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';

/** Blocks somebody, or takes that back. */
export function BlockButton({ user }: { user: UserDBISAR }) {
  const text = useText();
  const { overlays } = useApp();
  const { account } = useCore();
  const [, during] = useOneAtATime();
  const { blockedList } = useNotifier(account.getUserNotifier(account.currentPubKey));
  const isBlocked = blockedList.includes(user.pubKey);

  async function unblock() {
    expectSuccess(await account.blockList.removeBlockList([user.pubKey]));
    overlays.holdSecondTap(); // “Block” comes in this place
  }

  async function block() {
    const userName = getUserShowName(user);
    const isMeant = await KnAlertDialog.confirm(overlays, {
      title: text('vl_chat.block_dialog_title', { userName }),
      content: text('vl_chat.block_dialog_content', { userName }),
      confirmText: text('vl_chat.block'),
      isDestructive: true,
    });
    if (!isMeant) return;
    expectSuccess(await account.blockList.addToBlockList(user.pubKey));
  }

  return (
    <KnButton.text
      expanded
      color={isBlocked ? undefined : ColorToken.error}
      onTap={() => during(isBlocked ? unblock : block)}
    >
      {text(isBlocked ? 'vl_chat.unmute_unblock_user' : 'vl_chat.mute_block_user')}
    </KnButton.text>
  );
}

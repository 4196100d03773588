import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import type { VLApp } from '../vl_common/VLApp.ts';

/** Tells people on a new device that their chats are still on the old one, and offers a link for new chats. */
export async function explainMissingChats({ localized, modules, overlays }: VLApp): Promise<void> {
  const { text } = localized;
  const showLink = { label: text('vl_login.restored_show_link'), value: 'link' };
  const ok = { ...KnAlertAction.ok, value: 'ok' };
  const answer = await KnAlertDialog.show(overlays, [showLink, ok], {
    title: text('vl_login.restored_title'),
    content: text('vl_login.restored_content'),
  });
  if (answer === 'link') await modules.module('vl_usercenter')?.QRCodeDisplayPage();
}

/** Returns whether the user has a profile in this circle from before they came to this device: they had chats then. */
export async function wasHereBefore({ client }: VLApp): Promise<boolean> {
  const { account, core } = client.login.state.value;
  if (!account || !core) return false;
  const { connect, relay } = core.circle;
  if (!(await connect.waitForRelayConnection({ relay }))) return false;
  const publishedTime = await core.account.profile.readPublishedTime();
  return publishedTime > 0 && publishedTime * 1000 < account.createdAt;
}

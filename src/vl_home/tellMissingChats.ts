import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** In milliseconds. Another page may open right after people have come to the list of chats. */
const PAUSE = 300;

/**
 * Tells people on a new device once that their chats are still on the old one, and offers a link for new chats. To be
 * called when they look at the list of chats. Returns the function to call when they do something else.
 */
export function tellMissingChats({ client, localized, modules, overlays }: VLApp): () => void {
  const { core } = client.login.state.value;
  if (!core?.circle.hasRelay || !chatsElsewhere.areNoted(client)) return () => {};
  const timer = setTimeout(() => {
    const isFree = !overlays.shown.value.some(({ isOpen }) => isOpen);
    if (isFree) tell().catch(console.error);
  }, PAUSE);
  return () => clearTimeout(timer);

  async function tell() {
    const { text } = localized;
    const showLink = { label: text('vl_home.show_my_link'), value: 'link' };
    const answer = await KnAlertDialog.show(
      overlays,
      [showLink, { ...KnAlertAction.ok, value: 'ok' }],
      { title: text('vl_home.chats_stay_title'), content: text('vl_home.chats_stay_content') },
    );
    chatsElsewhere.forget(client);
    if (answer === 'link') await modules.module('vl_usercenter')?.QRCodeDisplayPage();
  }
}

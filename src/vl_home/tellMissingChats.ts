import { shortEncodedPubkey } from '../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** In milliseconds. Another page may open right after people have come to the list of chats. */
const PAUSE = 300;

/**
 * Tells people on a new device once that their chats are still on the old one, and offers a link for new chats. If the
 * relay doesn't know their name, they are asked for it: friends would read a part of their key. To be called when they
 * look at the list of chats. Returns the function to call when they do something else.
 */
export function tellMissingChats(app: VLApp): () => void {
  const { client, overlays } = app;
  const { core } = client.login.state.value;
  if (!core?.circle.hasRelay || !chatsElsewhere.areNoted(client)) return () => {};
  const timer = setTimeout(() => {
    if (!overlays.isAnyOpen) tell(app, core).catch(console.error);
  }, PAUSE);
  return () => clearTimeout(timer);
}

async function tell(app: VLApp, { account }: ChatCoreManager): Promise<void> {
  const { client, localized, modules, overlays } = app;
  const { text } = localized;
  let isProfileRead = false;
  const reading = account.profile.published.publishRest();
  reading.then(() => (isProfileRead = true)).catch(() => {}); // a silent relay may know the name
  const showLink = { label: text('vl_home.show_my_link'), value: 'link' };
  const answer = await KnAlertDialog.show(
    overlays,
    [showLink, { ...KnAlertAction.ok, value: 'ok' }],
    { title: text('vl_home.chats_stay_title'), content: text('vl_home.chats_stay_content') },
  );
  chatsElsewhere.forget(client);
  const userCenter = modules.module('vl_usercenter');
  const { name, pubKey } = account.me;
  const isNameless = isProfileRead && name === shortEncodedPubkey(pubKey);
  if (isNameless) await userCenter?.NicknameSettingsPage();
  if (answer === 'link') await userCenter?.QRCodeDisplayPage();
}

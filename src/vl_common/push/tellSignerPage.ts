import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays, ShownOverlay } from '../component/overlay/Overlays.ts';
import type { LoginManager } from '../login/LoginManager.ts';
import { openWebPage } from '../page/openWebPage.ts';

/**
 * Offers people the web page on which their signer wants them to approve something, as long as it waits for that. If it is
 * their login, they can cancel it here.
 */
export function tellSignerPage(login: LoginManager, overlays: Overlays, { text }: Localized): void {
  let dialog: ShownOverlay | undefined;

  async function offer(address: string): Promise<void> {
    const actions = [KnAlertAction.cancel, { label: text('vl_common.open'), value: true }];
    const content = text('vl_common.signer_has_page', { host: new URL(address).host });
    const answer = KnAlertDialog.show(overlays, actions, {
      title: text('vl_common.tips'),
      content,
    });
    dialog = overlays.shown.value.at(-1);
    const isWanted = await answer;
    if (isWanted) openWebPage(address);
    else if (isWanted === false) login.giveUpLogin();
  }

  const { signerPage } = login;
  signerPage.subscribe(() => {
    dialog?.close();
    dialog = undefined;
    if (signerPage.value) offer(signerPage.value).catch(console.error);
  });
}

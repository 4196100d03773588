import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays, ShownOverlay } from '../component/overlay/Overlays.ts';
import { openWebPage } from '../page/openWebPage.ts';

/** Offers people the web page on which their signer wants them to approve something, as long as it waits for that. */
export function tellSignerPage(
  signerPage: ValueNotifier<string | undefined>,
  overlays: Overlays,
  { text }: Localized,
): void {
  let dialog: ShownOverlay | undefined;

  async function offer(address: string): Promise<void> {
    const actions = [KnAlertAction.cancel, { label: text('vl_common.open'), value: true }];
    const content = text('vl_common.signer_has_page', { host: new URL(address).host });
    const answer = KnAlertDialog.show(overlays, actions, {
      title: text('vl_common.tips'),
      content,
    });
    dialog = overlays.shown.value.at(-1);
    if (await answer) openWebPage(address);
  }

  signerPage.subscribe(() => {
    dialog?.close();
    dialog = undefined;
    if (signerPage.value) offer(signerPage.value).catch(console.error);
  });
}

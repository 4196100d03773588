import { ScanUtils } from '../vl_common/scheme/ScanUtils.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

const SHARE = /^sovna:\/\/shareLinkWithScheme\/?\?/i;

/** Does what a link is for that has opened the app. Anybody can send such links: they name no files of this device. */
export async function followLink(link: string, app: VLApp): Promise<void> {
  if (!SHARE.test(link)) {
    await new ScanUtils(app).analysis(link);
    return;
  }
  const text = new URLSearchParams(link.replace(SHARE, '')).get('text');
  if (text) await app.modules.module('vl_chat')?.ChatChooseSharePage?.({ text });
}

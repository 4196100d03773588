import { ScanUtils } from '../vl_common/scheme/ScanUtils.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

const SHARE = /^sovna:\/\/shareLinkWithScheme\/?\?/i;

/** Does what a link is for that has opened the app. Anybody can send such links. */
export async function followLink(link: string, app: VLApp): Promise<void> {
  if (!SHARE.test(link)) {
    await new ScanUtils(app).analysis(link);
    return;
  }
  const text = new URLSearchParams(link.replace(SHARE, '')).get('text')?.trim();
  if (!text) return;
  await somewhereToWrite(app);
  await app.modules.module('vl_chat')?.ChatChooseSharePage?.({ text });
}

/** Somebody new may still have to join a circle. */
function somewhereToWrite({ client }: VLApp): Promise<void> {
  const { state } = client.login;
  return new Promise((resolve) => {
    const look = () => {
      if (!state.value.core) return;
      leave();
      resolve();
    };
    const leave = state.subscribe(look);
    look();
  });
}

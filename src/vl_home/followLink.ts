import { CommonToast } from '../vl_common/component/overlay/CommonToast.ts';
import { photosAndFilms } from '../vl_common/files/photosAndFilms.ts';
import { openTappedChat } from '../vl_common/push/openTappedChat.ts';
import { ScanUtils } from '../vl_common/scheme/ScanUtils.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** From a notice that was tapped after the app had been closed. */
const CHAT = /^sovna:\/\/openChat\/?\?/i;
const SHARE = /^sovna:\/\/shareLinkWithScheme\/?\?/i;

/** What other apps have handed over. */
interface Shared {
  /** Returns neither a text nor a file if nothing was just shared under this path. */
  read(path: string): Promise<{ text: string; files: File[] }>;
  forget(): Promise<void>;
}

/** Follows a link that has opened the app. Anybody can send such links. */
export async function followLink(link: string, app: VLApp, shared: Shared): Promise<void> {
  const query = new URLSearchParams(link.slice(link.indexOf('?')));
  if (CHAT.test(link)) await openChat(query, app);
  else if (SHARE.test(link)) await share(query, app, shared);
  else await new ScanUtils(app).analysis(link);
}

async function openChat(query: URLSearchParams, app: VLApp): Promise<void> {
  await untilInCircle(app);
  const chatId = query.get('id');
  if (chatId) await openTappedChat(chatId, app);
}

async function share(query: URLSearchParams, app: VLApp, shared: Shared): Promise<void> {
  const linked = query.get('text')?.trim() ?? '';
  const path = query.get('path') ?? '';
  if (!linked && !path) return;
  await untilInCircle(app);
  const content = path ? await shared.read(path) : { text: '', files: [] };
  const { files } = content;
  const text = linked || content.text;
  const takesFiles = app.client.login.state.value.core?.circle.hasRelay;
  const { films, photos } = await photosAndFilms(takesFiles ? files : [], app);
  const found = films.length + photos.length;
  const complaint = takesFiles ? 'vl_chat.file_cannot_be_shared' : 'vl_chat.mesh_takes_texts';
  if (found < files.length || !(text || found))
    CommonToast.show(app.overlays, app.localized.text(complaint));
  if (text || found) {
    app.overlays.closeAll();
    await app.modules.module('vl_chat')?.ChatChooseSharePage?.({ text, photos, films });
  }
  if (path) await shared.forget();
}

/** Waits until the user is in a circle, and the pages on the way there are gone: they close with all above them. */
async function untilInCircle({ client, navigator }: VLApp): Promise<void> {
  const { state } = client.login;
  if (state.value.core) return;
  const { stack } = navigator;
  await new Promise<void>((resolve) => {
    const look = () => {
      if (!state.value.core || stack.canPop) return;
      for (const leave of leaving) leave();
      resolve();
    };
    const leaving = [state.subscribe(look), stack.entries.subscribe(look)];
  });
}

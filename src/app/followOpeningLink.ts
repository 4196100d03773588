import { sharedFiles } from '../platform/browser/sharedFiles.ts';
import { until } from '../platform/until.ts';
import type { LoginManager } from '../vl_common/login/LoginManager.ts';
import { WAITING_LINK } from '../vl_common/scheme/waitingLink.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/**
 * Follows the link that has opened the app. An invitation waits until somebody new has an account, also when the page
 * is loaded again. If another tab has the app open, the link is followed there.
 */
export async function followOpeningLink(app: VLApp, launch: Promise<unknown>): Promise<void> {
  const opening = openingLink(location, app.client.needs.operator.webOrigin);
  if (opening) {
    sessionStorage.setItem(WAITING_LINK, opening);
    // In the address the link would come back with the back button, long after it was followed.
    history.replaceState(history.state, '', '/');
  }
  const link = sessionStorage.getItem(WAITING_LINK);
  if (!link) sharedFiles.forget().catch(console.error); // they belong to an earlier link
  const tabs = new BroadcastChannel(WAITING_LINK);
  await launch.catch(({ name }: Error) => {
    if (!link || name !== 'InUseError') return; // the first page says what is in the way
    tabs.postMessage(link);
    sessionStorage.removeItem(WAITING_LINK);
  });
  await somebodySignedIn(app.client.login);
  tabs.onmessage = ({ data }) => void follow(data, app);
  if (!link) return;
  await follow(link, app);
  sessionStorage.removeItem(WAITING_LINK);
}

async function follow(link: string, app: VLApp): Promise<void> {
  const { followLink } = await import('../vl_home/followLink.ts');
  await followLink(link, app, sharedFiles).catch(console.error);
}

/** Returns the link that has opened the app: to its own web pages, or one that the device has handed over. */
function openingLink({ pathname, search }: Location, webOrigin: string): string | undefined {
  const handedOver = new URLSearchParams(search).get('link');
  if (handedOver) return handedOver;
  return pathname === '/' ? undefined : webOrigin + pathname + search;
}

export function somebodySignedIn({ state }: LoginManager): Promise<void> {
  return until(state, ({ account }) => account !== undefined);
}

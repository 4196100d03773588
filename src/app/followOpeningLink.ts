import { sharedContent } from '../platform/browser/sharedContent.ts';
import { throughGaps } from '../platform/throughGaps.ts';
import { until } from '../platform/until.ts';
import type { LoginManager } from '../vl_common/login/LoginManager.ts';
import { WaitingLinks } from '../vl_common/scheme/WaitingLinks.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** The app's tabs hand links to each other under this name. */
const LINKS = 'links';

/**
 * Follows the link that has opened the app, and an invitation that has waited since an earlier start. If another tab has
 * the app open, the link is followed there.
 */
export async function followOpeningLink(app: VLApp, launch: Promise<unknown>): Promise<void> {
  const { cache, login, needs } = app.client;
  const waiting = new WaitingLinks(cache);
  const opening = openingLink(location, needs.operator.webOrigin);
  if (opening) {
    waiting.keep(opening);
    // In the address the link would come back with the back button, long after it was followed.
    history.replaceState(history.state, '', '/');
  }
  const { invitation, other } = waiting;
  if (!other) sharedContent.forget().catch(console.error); // it belongs to an earlier link
  const tabs = new BroadcastChannel(LINKS);
  await launch.catch(({ name }: Error) => {
    const link = opening ?? other;
    if (!link || name !== 'InUseError') return; // the first page says what is in the way
    tabs.postMessage(link);
    if (link === other) waiting.forget(link); // an invitation waits for all tabs
  });
  await somebodySignedIn(login);
  tabs.onmessage = ({ data }) => void follow(data, app);
  if (invitation) await follow(invitation, app);
  if (other) await follow(other, app);
}

async function follow(link: string, app: VLApp): Promise<void> {
  const load = () => import('../vl_home/followLink.ts');
  const { followLink } = await throughGaps(load, { patience: Number.POSITIVE_INFINITY });
  await followLink(link, app, sharedContent).catch(console.error);
  new WaitingLinks(app.client.cache).forget(link);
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

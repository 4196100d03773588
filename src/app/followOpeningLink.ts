import type { LoginManager } from '../vl_common/login/LoginManager.ts';
import type { VLApp } from '../vl_common/utils/VLApp.ts';

const WAITING_LINK = 'waiting link';

/** Somebody new comes with an invitation: it waits until they have an account, also while the page is loaded anew. */
export async function followOpeningLink(app: VLApp, launch: Promise<unknown>): Promise<void> {
  const opening = openingLink(location, app.client.needs.operator.webOrigin);
  if (opening) {
    sessionStorage.setItem(WAITING_LINK, opening);
    // In the address it would come back with the back button, long after it was followed.
    history.replaceState(history.state, '', '/');
  }
  const link = sessionStorage.getItem(WAITING_LINK);
  if (!link) return;
  await launch.catch(() => {}); // the first page says why
  await somebodySignedIn(app.client.login);
  const { followLink } = await import('../vl_home/followLink.ts');
  await followLink(link, app).catch(console.error);
  sessionStorage.removeItem(WAITING_LINK);
}

/** What has opened the app, if it was a link: to the app's own web pages, or one that the device has handed over. */
function openingLink({ pathname, search }: Location, webOrigin: string): string | undefined {
  const handedOver = new URLSearchParams(search).get('link');
  if (handedOver) return handedOver;
  return pathname === '/' ? undefined : webOrigin + pathname + search;
}

function somebodySignedIn({ state }: LoginManager): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!state.value.account) return;
      leave();
      resolve();
    };
    const leave = state.subscribe(look);
    look();
  });
}

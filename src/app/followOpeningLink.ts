import type { LoginManager } from '../vl_common/login/LoginManager.ts';
import type { VLApp } from '../vl_common/utils/VLApp.ts';

/** Somebody new comes with an invitation: it waits until they have an account, also while the page is loaded anew. */
export async function followOpeningLink(app: VLApp, launch: Promise<unknown>): Promise<void> {
  const link = openingLink(location, app.client.needs.operator.webOrigin);
  if (!link) return;
  await launch.catch(() => {}); // the first page says why
  await somebodySignedIn(app.client.login);
  const { followLink } = await import('../vl_home/followLink.ts');
  await followLink(link, app).catch(console.error);
  forgetLink();
  // The entry below has it too, and the back button leads there.
  addEventListener('popstate', forgetLink, { once: true });
}

const forgetLink = () => history.replaceState(history.state, '', '/');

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

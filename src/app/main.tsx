import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import type { Operator } from '../chatcore/common/config/Operator.ts';
import { checkBrowser } from '../platform/browser/checkBrowser.ts';
import { serviceWorkers } from '../platform/browser/serviceWorkers.ts';
import { loadPart } from '../platform/loadPart.ts';
import { inTime } from '../platform/threads/inTime.ts';
import { throughGaps } from '../platform/throughGaps.ts';
import { until } from '../platform/until.ts';
import { whenIdle } from '../platform/whenIdle.ts';
import type { FeatureModules } from '../vl_common/FeatureModules.ts';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import { followBackButton } from '../vl_common/navigator/followBackButton.ts';
import { NavigatorView } from '../vl_common/navigator/NavigatorView.tsx';
import { AppContext, type VLApp } from '../vl_common/VLApp.ts';
import { VLModuleService } from '../vl_module_service/VLModuleService.ts';
import { AppFrame } from './AppFrame.tsx';
import { browserHost } from './browserHost.ts';
import { Client } from './Client.ts';
import { followKeyboard } from './followKeyboard.ts';
import { followOpeningLink, somebodySignedIn } from './followOpeningLink.ts';
import { followReturns } from './followReturns.ts';
import { giveWay, goOnHere, untilWanted } from './giveWay.ts';
import { HomePage } from './HomePage.tsx';
import { refuseDroppedFiles } from './refuseDroppedFiles.ts';
import { startInterface } from './startInterface.ts';
import { storeApp } from './storeApp.ts';

/** Links lead to where the page came from, unless the operator has another place for them. */
const operator: Operator = {
  webOrigin: location.origin,
  ...JSON.parse(import.meta.env.VITE_OPERATOR),
};
await untilWanted();
goOnHere().catch(console.error); // before this tab asks for the databases itself
// Made here and not in a component, which may be made twice: a second client would find the databases in use.
const client = new Client(browserHost(), operator);
if (client.login.remembersAccount) {
  client.login.getReady();
  import('../chatcore/ChatCoreManager.ts').catch(() => {}); // the login says what is wrong
}
// A browser that was killed may have forgotten that somebody is signed in, so the app looks for the account. People who
// open it for the first time don't wait for that: they have no service worker yet.
const isUnsure = !client.login.remembersAccount && Boolean(serviceWorkers?.controller);
/** In milliseconds. Without a network a part of the app may be missing for that: the login looks for the account again. */
const PATIENCE = 2000;

const [shown] = await Promise.all([
  startInterface(client.cache),
  isUnsure && inTime(client.login.recallAccount(), PATIENCE),
]);
const modules = new VLModuleService<FeatureModules>(shown.localized);
export const app: VLApp = { client, modules, ...shown };
const isTime = client.login.remembersAccount ? Promise.resolve() : firstScreenShown();
const loadHome = () => import('./openHome.ts');
// Somebody new reads the first page meanwhile, also when the network is gone for a while.
const home = isTime
  .then(() => (client.login.remembersAccount ? loadHome() : throughGaps(() => loadPart(loadHome))))
  .then(({ openHome }) => openHome(app));
export const launch = isTime.then(signIn);
followOpeningLink(app, launch).catch(console.error); // the first page says whether an invitation waits
void app.navigator.pushPage(<HomePage home={home} launch={launch} />, 'noAnimation');

// Drawing a page that only says "wait" would delay the chats.
if (client.login.remembersAccount) {
  const { shown } = client.lastChats;
  const hasChats = home.then(() => until(shown, (chats) => chats !== undefined));
  const isKnown = Promise.race([hasChats, somebodySignedIn(client.login), launch]);
  inTime(isKnown, 1000)
    .catch(() => {})
    .then(showApp);
} else {
  showApp();
}

followBackButton(app.navigator);
followKeyboard();
refuseDroppedFiles();
followReturns(client);
giveWay(client.mediaTurn);

// Firefox asks people for permission. Before they have an account, they would not know why.
somebodySignedIn(client.login)
  .then(() => navigator.storage.persist())
  .catch(console.error);
if (import.meta.env.PROD) isTime.then(() => storeApp(app.localized));

function showApp(): void {
  createRoot(document.getElementById('root') as HTMLElement).render(
    <StrictMode>
      <AppContext value={app}>
        <AppFrame {...shown}>
          <NavigatorView navigator={app.navigator} />
        </AppFrame>
      </AppContext>
    </StrictMode>,
  );
}

async function signIn(): Promise<boolean> {
  if (!client.login.remembersAccount) await checkBrowser(); // with an account, it was good enough before
  const login = () => client.login.autoLogin(home);
  const isSignedIn = await attemptLogin(client.login, login).finally(() => {
    if (!client.login.state.value.core) client.lastChats.giveWay();
  });
  // Deletes what is left of stays that were interrupted. A second tab does not get here, so the files of the first one
  // are safe.
  if (isSignedIn) client.paths.clearAllTempFolders().catch(console.error);
  await home; // the first page says so if it cannot be loaded
  return isSignedIn;
}

/** Resolves when the first screen is drawn: to load anything else before that would delay it. */
function firstScreenShown(): Promise<void> {
  return new Promise((resolve) => {
    whenIdle(resolve, { timeout: 1000 });
  });
}

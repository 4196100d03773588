import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { followChats } from '../vl_chat/followChats.ts';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import { followBackButton } from '../vl_common/navigator/followBackButton.ts';
import { NavigatorView } from '../vl_common/navigator/NavigatorView.tsx';
import type { FeatureModules } from '../vl_common/utils/FeatureModules.ts';
import { AppContext, type VLApp } from '../vl_common/utils/VLApp.ts';
import { keepSessions } from '../vl_home/keepSessions.ts';
import { VLModuleService } from '../vl_module_service/VLModuleService.ts';
import { AppFrame } from './AppFrame.tsx';
import { browserHost } from './browserHost.ts';
import { Client } from './Client.ts';
import { followOpeningLink } from './followOpeningLink.ts';
import { followReturns } from './followReturns.ts';
import { HomePage } from './HomePage.tsx';
import { registerModules } from './registerModules.tsx';
import { startInterface } from './startInterface.ts';

// Made here and not in a component, which may be made twice: a second client would find the databases in use.
const client = new Client(browserHost(), JSON.parse(import.meta.env.VITE_OPERATOR));

const shown = await startInterface(client.cache);
const modules = new VLModuleService<FeatureModules>(shown.localized);
const app: VLApp = { client, modules, ...shown };
await registerModules(app);
keepSessions(app);
followChats(app);
const launch = attemptLogin(client.login, app.localized, () => client.login.autoLogin());
void app.navigator.pushPage(<HomePage launch={launch} />, 'noAnimation');

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppContext value={app}>
      <AppFrame {...shown}>
        <NavigatorView navigator={app.navigator} />
      </AppFrame>
    </AppContext>
  </StrictMode>,
);
followBackButton(app.navigator);
followReturns(client);
followOpeningLink(app, launch).catch(console.error);

client.host.threads.initialize();
// Dialogs and conversations are large, and the first screen has none.
import('../vl_chat/session/ChatMessagePage.tsx').catch(console.error);
import('./tellNews.ts').then(({ tellNews }) => tellNews(app)).catch(console.error);
navigator.storage.persist().catch(console.error);
if (import.meta.env.PROD) {
  navigator.serviceWorker.register('/serviceWorker.js').catch(console.error);
}

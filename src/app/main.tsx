import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppFrame } from './AppFrame.tsx';
import { browserHost } from './browserHost.ts';
import { Client } from './Client.ts';
import { FirstPage } from './FirstPage.tsx';
import { startInterface } from './startInterface.ts';

// Made here and not in a component, which may be made twice: a second client would find the databases in use.
const client = new Client(browserHost(), JSON.parse(import.meta.env.VITE_OPERATOR));

const { themeManager, localized, overlays } = await startInterface(client.cache);
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <AppFrame themeManager={themeManager} localized={localized} overlays={overlays}>
      <FirstPage client={client} />
    </AppFrame>
  </StrictMode>,
);

client.host.threads.initialize();
// Dialogs are large, and the first screen has none.
import('./tellNews.ts')
  .then(({ tellNews }) => tellNews(client, overlays, localized))
  .catch(console.error);
navigator.storage.persist().catch(console.error);
if (import.meta.env.PROD) {
  navigator.serviceWorker.register('/serviceWorker.js').catch(console.error);
}

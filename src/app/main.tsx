import './main.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { browserHost } from './browserHost.ts';
import { Client } from './Client.ts';
import { FirstPage } from './FirstPage.tsx';

// Made here and not in a component, which may be made twice: a second client would find the databases in use.
const client = new Client(browserHost(), import.meta.env.VITE_RELAY_URL);

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <FirstPage client={client} />
  </StrictMode>,
);

navigator.storage.persist().catch(console.error);
if (import.meta.env.PROD) {
  navigator.serviceWorker.register('/serviceWorker.js').catch(console.error);
}

import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import wasm from 'vite-plugin-wasm';
import { appVersion } from './vite/appVersion.ts';
import { compileEarly } from './vite/compileEarly.ts';
import { contentSecurityPolicy } from './vite/contentSecurityPolicy.ts';
import { fewFiles } from './vite/fewFiles.ts';
import { invitePage } from './vite/invitePage.ts';
import { offlineStart } from './vite/offlineStart.ts';
import { smallSqlite } from './vite/smallSqlite.ts';
import { writtenOperator } from './vite/writtenOperator.ts';

export default defineConfig({
  plugins: [
    writtenOperator(),
    appVersion(),
    react(),
    wasm(),
    contentSecurityPolicy(),
    fewFiles(),
    compileEarly(),
    invitePage(),
    offlineStart(),
  ],
  worker: {
    format: 'es',
    plugins: () => [wasm(), smallSqlite()],
    rolldownOptions: {
      output: {
        // Else the encoder would find it in the file of its worker, which Safari then runs a second time.
        codeSplitting: { groups: [{ name: 'mediabunny', test: /\/node_modules\/mediabunny\// }] },
      },
    },
  },
  build: {
    target: 'chrome120',
    cssTarget: ['chrome120', 'safari26'], // which has names of its own for some styles
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
  optimizeDeps: {
    exclude: ['@evolu/sqlite-wasm'],
    // Found at the start, or the page would be loaded anew when a worker first needs them.
    entries: ['index.html', 'src/**/*Worker.ts'],
  },
});

import { build, createServer, type InlineConfig, type Plugin, preview } from 'vite';
import { localOperator } from './localOperator.ts';
import { localPages } from './localPages.ts';
import type { Peers } from './startPeers.ts';

const HOST = '127.0.0.1';

/** The app as it is being written: a saved change shows at once. */
export async function serveSource(peers: Peers, port: number): Promise<void> {
  tellAbout(peers, port);
  // Never another port: the browser keeps data by address, and the user's would seem to be gone.
  const server = await createServer({
    plugins: [localPages()],
    server: { host: HOST, port, strictPort: true },
  });
  await server.listen();
}

/** The app as users get it. `port` 0 stands for any free one. */
export async function serveBuilt(
  peers: Peers,
  port: number,
  outDir: string,
  plugins: Plugin[] = [],
) {
  tellAbout(peers, port);
  const config: InlineConfig = {
    plugins: [localPages(), ...plugins],
    build: { outDir, emptyOutDir: true },
    logLevel: 'warn',
  };
  const { NODE_ENV = 'production' } = process.env;
  process.env.NODE_ENV = 'production';
  await build(config);
  process.env.NODE_ENV = NODE_ENV; // the tests of components, in the same process, need React's development version
  const server = await preview({ ...config, preview: { host: HOST, port, strictPort: true } });
  return { url: server.resolvedUrls?.local[0] ?? '', close: () => server.close() };
}

/** What the app has to know about its surroundings: the bundler puts it into the code. */
export function tellAbout(peers: Peers, port?: number): void {
  const operator = localOperator(peers, port ? `http://localhost:${port}` : undefined);
  process.env.VITE_OPERATOR = JSON.stringify(operator);
}

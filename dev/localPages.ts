import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Plugin } from 'vite';

const people = ['Me', 'Friend', 'Third'];
const documents: Record<string, string> = {
  '/privacy': 'Privacy policy',
  '/terms': 'Terms of service',
  '/contact': 'Contact',
  '/source': 'Source code',
  '/nostr/': 'Something on Nostr',
};

/** The web pages that a real operator has. Links into the app ask who opens them: several people share this browser. */
export function localPages(): Plugin {
  return {
    name: 'local-pages',
    configureServer: ({ middlewares }) => void middlewares.use(answer),
    configurePreviewServer: ({ middlewares }) => void middlewares.use(answer),
  };
}

function answer(request: IncomingMessage, response: ServerResponse, next: () => void): void {
  const { host = '' } = request.headers;
  const url = new URL(request.url ?? '/', `http://${host}`);
  const title = documents[url.pathname.replace(/^(\/nostr\/).*/, '$1')];
  if (title) {
    send(response, `<h1>${title}</h1><p>Sovna runs on this machine only. Nothing leaves it.</p>`);
  } else if (url.hostname === 'localhost' && url.pathname.endsWith('/invite')) {
    const links = people.map((name) => {
      const link = new URL(url);
      link.hostname = `${name.toLowerCase()}.localhost`;
      return `<p><a href="${link}">Open as ${name}</a></p>`;
    });
    send(response, `<h1>An invitation</h1>${links.join('')}`);
  } else next();
}

function send(response: ServerResponse, content: string): void {
  const head = '<!doctype html><meta name="viewport" content="width=device-width">';
  const style = '<style>:root{color-scheme:light dark;font:1rem system-ui;margin:2rem}</style>';
  response.setHeader('content-type', 'text/html; charset=utf-8');
  response.end(head + style + content);
}

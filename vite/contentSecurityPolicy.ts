import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';

const POLICY = [
  "img-src 'self' blob: data:",
  "media-src 'self' blob:",
  "object-src 'none'",
  "frame-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
];

/** Only in the built app: the development server adds scripts of its own to the page. */
export function contentSecurityPolicy(): Plugin {
  return {
    name: 'content-security-policy',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html) => {
        const scripts = ["script-src 'self' 'wasm-unsafe-eval'", ...hashesOfScripts(html)].join(
          ' ',
        );
        const content = [scripts, ...POLICY].join('; ');
        const attrs = { 'http-equiv': 'Content-Security-Policy', content };
        return [{ tag: 'meta', attrs, injectTo: 'head-prepend' }];
      },
    },
  };
}

/** Lets the page run the scripts that stand in it, and no others. */
function hashesOfScripts(html: string): string[] {
  const scripts = html.matchAll(/<script>(.*?)<\/script>/gs);
  return Array.from(scripts, ([, code = '']) => {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`;
  });
}

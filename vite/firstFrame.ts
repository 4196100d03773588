import type { Plugin } from 'vite';

const SCRIPT = '<script type="module"';

/** Nothing is drawn before the script has set the chosen theme: a white flash hurts at night. */
export function firstFrame(): Plugin {
  return {
    name: 'first-frame',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html) => html.replace(SCRIPT, `${SCRIPT} blocking="render"`),
    },
  };
}

import type { Plugin } from 'vite';
import { INVITE_PATH } from '../src/vl_common/scheme/InviteLink.ts';

/** Invitations open the app also from a web server that knows nothing but files. */
export function invitePage(): Plugin {
  return {
    name: 'invite-page',
    apply: 'build',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const page = bundle['index.html'];
        if (page?.type !== 'asset') return;
        const fileName = `${INVITE_PATH.slice(1)}/index.html`;
        this.emitFile({ type: 'asset', fileName, source: page.source });
      },
    },
  };
}

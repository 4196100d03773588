import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import type { TestProject } from 'vitest/node';
import { serveBuilt } from '../../dev/serveApp.ts';
import { type Peers, startPeers } from '../../dev/startPeers.ts';
import { findSmallChromium } from '../../scripts/browsers.js';
import { chromiumOptions } from '../support/chromiumOptions.ts';
import { markedTexts } from '../support/markedTexts.ts';
import { FOLDER } from './tour.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
    /** Where the built app lies. */
    appFolder: string;
    browserUrl: string;
    relayUrl: string;
    /** The invitation to a hosted circle: what follows the "?" of its links. */
    invitation: string;
    /** The invitation to a circle that has no owner yet. */
    firstInvitation: string;
    /** The invitation to another such circle, which a test ends. */
    invitationToEnd: string;
    /** Invitations to more of them, for those who tap everything. */
    invitationsToEnd: string[];
    /** The invitation to a circle where no other people can be chosen. */
    invitationToGroup: string;
  }
}

/** As for people, nothing sounds on a page that nobody has tapped. */
const AUTOPLAY = '--autoplay-policy=document-user-activation-required';

/** The app as users get it, its servers and one browser, shared by all tests with people. */
export default async function startWorld(project: TestProject) {
  // All phones call from the same address.
  const peers = await startPeers({ mostFrames: Number.POSITIVE_INFINITY });
  const built = mkdtempSync(join(tmpdir(), 'app-'));
  const app = await serveBuilt(peers, 0, built, FOLDER ? [markedTexts()] : []);
  const browser = await chromium.launchServer({
    ...chromiumOptions,
    executablePath: findSmallChromium(),
    args: [...chromiumOptions.args, AUTOPLAY],
    host: '127.0.0.1',
  });

  project.provide('appUrl', app.url);
  project.provide('appFolder', built);
  project.provide('browserUrl', browser.wsEndpoint());
  project.provide('relayUrl', peers.relayUrl);
  project.provide('invitation', invitationTo(peers, 'family'));
  project.provide('firstInvitation', invitationTo(peers, 'choir'));
  project.provide('invitationToEnd', invitationTo(peers, 'band'));
  const clubs = Array.from({ length: 100 }, (_, index) => invitationTo(peers, `club-${index}`));
  project.provide('invitationsToEnd', clubs);
  project.provide('invitationToGroup', invitationTo(peers, 'trio'));

  return async () => {
    await browser.close();
    await app.close();
    await peers.close();
    rmSync(built, { recursive: true });
  };
}

function invitationTo({ tenants, hostedBase }: Peers, id: string): string {
  const invitationCode = `${id}-code`;
  tenants.create(id, { name: id, invitationCode });
  const relay = `${hostedBase.replace('http', 'ws')}/${id}`;
  return String(new URLSearchParams({ code: invitationCode, relay }));
}

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import { isSameRelay, plainRelay } from '../../chatcore/circle/relayUrls.ts';
import { isWithoutAnswer } from '../../chatcore/common/network/askRelays.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { nameOfError } from '../../platform/nameOfError.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import { isMissingPart, throughGaps } from '../../platform/throughGaps.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { mentionUnsent } from '../utils/mentionUnsent.ts';
import type { VLApp } from '../VLApp.ts';
import type { InviteLink } from './InviteLink.ts';
import { WaitingLinks } from './WaitingLinks.ts';

type CircleLink = Extract<InviteLink, { type: 'circle' }>;
type PersonLink = Exclude<InviteLink, CircleLink>;

const LONGEST_WAIT = 10_000;

/** Enters the circle once the user agrees, and shows who has invited them. Fails when the link does not work. */
export async function acceptInvitation(
  link: InviteLink,
  signer: Signer,
  app: VLApp,
): Promise<void> {
  if (link.type === 'circle') await joinCircle(link, signer, app);
  else await meetPerson(link, app);
}

async function joinCircle(link: CircleLink, signer: Signer, app: VLApp): Promise<void> {
  const { client, localized, navigator, overlays } = app;
  // Any web page can open such a link, and the circle learns who the user is as soon as the code is used.
  if (!(await mayEnter(link.relay, app))) return;
  const isAtHome = !navigator.stack.canPop;
  const api = new CircleApi(signer, client.needs);
  const joined = await ask(app, () => api.joinWithInvitationCode(link.code, link.relay));
  if (!joined) return;
  const { relayUrl } = joined;
  const isElsewhere = !isSameRelay(relayUrl, link.relay);
  if (isElsewhere && !(await mayEnter(relayUrl, app, isElsewhere))) return;
  if (!(await enter(relayUrl, app))) return;
  if (!isAtHome) await navigator.popToRoot(); // from there people may have gone on meanwhile
  CommonToast.show(overlays, localized.text('vl_common.operation_success'));
}

async function meetPerson(link: PersonLink, app: VLApp): Promise<void> {
  const { state } = app.client.login;
  // A false link fails here, before the user leaves their circle. Without a circle it cannot be checked yet.
  if (link.type === 'oneTime')
    await state.value.core?.groups.inviteLinks.checkOneTimeInviteLink(link);
  if (!(await mayEnter(link.relay, app)) || !(await enter(link.relay, app))) return;
  const { core } = state.value;
  if (!core) throw new Error('The circle has been left');
  const isStillHere = app.navigator.markPlace();
  const pubkey = await ask(app, () => takeKeyPackage(link, core));
  if (!isStillHere()) return;
  await app.navigator.popToRoot();
  if (!pubkey) return;
  new WaitingLinks(app.client.cache).forgetInvitation(); // the page may stay open until the app is closed
  await app.modules.module('vl_chat')?.ContactUserInfoPage?.({ pubkey });
}

/** Stores the link's key package for the next chat, and returns its owner. Fails when it is somebody else's. */
async function takeKeyPackage(
  link: PersonLink,
  { circle, groups: { inviteLinks } }: ChatCoreManager,
): Promise<string> {
  if (link.type === 'oneTime') {
    await inviteLinks.handleOneTimeInviteLink(link.keypackage, [link.relay], link.pubkey);
    return link.pubkey;
  }
  await inTime(circle.connect.waitForRelayConnection({ relay: circle.relay }), LONGEST_WAIT);
  return (await inviteLinks.handlePermanentInviteLink(link.eventid)).ownerPubkey;
}

/**
 * Asks before the user leaves their circle for another one. An address means nothing to most people: they see it only
 * where a circle sends them on to another one.
 */
async function mayEnter(relayUrl: string, app: VLApp, isElsewhere = false): Promise<boolean> {
  if (isHere(relayUrl, app)) return true;
  const { text } = app.localized;
  const known = findCircle(relayUrl, app);
  // They leave nothing. Perhaps the app was closed while they were joining.
  if (known && !app.client.login.isLoginCircle) return true;
  if (known) {
    const content = text('vl_common.switch_circle_dialog_content', { name: known.name });
    return confirm(text('vl_common.switch_circle'), content, app);
  }
  const content = isElsewhere
    ? text('vl_common.join_other_circle_dialog_content', { relay: plainRelay(relayUrl) })
    : text('vl_common.join_circle_dialog_content');
  return confirm(text('vl_common.join_circle'), content, app);
}

async function confirm(confirmText: string, question: string, app: VLApp): Promise<boolean> {
  const { client, localized, overlays } = app;
  const { isCallOn } = client.mediaTurn;
  const title = isCallOn.value ? localized.text('vl_common.call_will_end') : confirmText;
  const content = await mentionUnsent(app, question);
  return KnAlertDialog.confirm(overlays, { title, content, confirmText });
}

/** Returns whether the user is in the circle now. If not, a dialog has told them why, and they have given up. */
async function enter(relayUrl: string, app: VLApp): Promise<boolean> {
  const { client, overlays } = app;
  if (isHere(relayUrl, app)) return true;
  const complaint = findCircle(relayUrl, app)
    ? 'vl_common.failed_to_switch_circle'
    : 'vl_common.failed_to_join_circle';
  try {
    const join = () => client.login.joinCircle(relayUrl);
    await VLLoading.during(overlays, () => throughGaps(join, { mayPass: isMissingPart }));
    return true;
  } catch (error) {
    return (await wantsToTryAgain(error, app, complaint)) ? enter(relayUrl, app) : false;
  }
}

/** Asks a server. If it doesn't answer for long, people can try again. Returns nothing when they have given up. */
async function ask<Answer>(
  app: VLApp,
  question: () => Promise<Answer>,
): Promise<Answer | undefined> {
  try {
    return await VLLoading.during(app.overlays, () => throughGaps(question, { mayPass }));
  } catch (error) {
    if (!mayPass(error)) throw error;
    return (await wantsToTryAgain(error, app)) ? ask(app, question) : undefined;
  }
}

function mayPass(error: unknown): boolean {
  return nameOfError(error) === 'SilentServiceError' || isWithoutAnswer(error);
}

function wantsToTryAgain(error: unknown, app: VLApp, complaint?: string): Promise<boolean> {
  const { text } = app.localized;
  return KnAlertDialog.confirm(app.overlays, {
    content: explainFailure(error, text, complaint),
    confirmText: text('vl_common.try_again'),
  });
}

function isHere(relayUrl: string, { client }: VLApp): boolean {
  const { currentCircle } = client.login;
  return currentCircle !== undefined && isSameRelay(currentCircle.relayUrl, relayUrl);
}

/** Returns the account's circle with this relay, if it has one. */
function findCircle(relayUrl: string, { client }: VLApp): Circle | undefined {
  const { account } = client.login.state.value;
  return account?.circles.find((circle) => isSameRelay(circle.relayUrl, relayUrl));
}

import { afterEach, beforeEach, expect, vi } from 'vitest';
import { extendedTest, reducedTest, test } from '../../../tests/clients/clients.ts';
import { appOf } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { chatModule } from '../../../tests/support/chatModule.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLNavigator } from '../navigator/VLNavigator.ts';
import { InviteLink } from './InviteLink.ts';
import { identifierIn } from './identifierIn.ts';
import { createModuleActionURI } from './moduleActionLink.ts';
import { ScanUtils } from './ScanUtils.ts';
import { WaitingLinks } from './WaitingLinks.ts';

const ORIGIN = 'http://localhost:5173';

/** A phone whose owner agrees to every question, with the page that it opens and what it says. */
async function scanner(person: Person) {
  const app = appOf(person);
  const ContactUserInfoPage = vi.fn(async () => {});
  await app.modules.registerFeatureModule('vl_chat', chatModule({ ContactUserInfoPage }));
  return { scan: new ScanUtils(app), ContactUserInfoPage, overlays: app.overlays };
}

beforeEach(() => {
  vi.spyOn(VLNavigator.prototype, 'popToRoot').mockResolvedValue();
  vi.spyOn(KnAlertDialog, 'show').mockResolvedValue(true);
});
afterEach(() => {
  vi.restoreAllMocks();
});

test('a code leads to the one who shows it', async ({ ann, bob }) => {
  const { scan, ContactUserInfoPage } = await scanner(bob);
  const pubkey = ann.signer.publicKey;
  expect(await scan.analysis(`nostr:${Nip19.encodePubkey(pubkey)}`)).toBe(true);
  expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey });
  expect(await scan.analysis('just words')).toBe(false);
});

test('a code with several relays leads to somebody on one of them without a question', async ({
  ann,
  bob,
  peers,
}) => {
  const { scan, ContactUserInfoPage } = await scanner(bob);
  const pubkey = ann.signer.publicKey;
  const relays = ['wss://one.example', 'wss://two.example', peers.relayUrl];
  await scan.analysis(Nip19.encodeShareableEntity(pubkey, relays));
  expect(KnAlertDialog.show).not.toHaveBeenCalled();
  expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey });
});

test('a link puts no words into the mouth of the app', async ({ ann, bob }) => {
  const { scan, ContactUserInfoPage } = await scanner(bob);
  const pubkey = ann.signer.publicKey;
  await scan.analysis(Nip19.encodeShareableEntity(pubkey, ['Your key is lost. Ask Eve']));
  expect(KnAlertDialog.show).not.toHaveBeenCalled();
  expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey });
});

test('a link to an action opens a contact, and does nothing else', async ({ ann, bob }) => {
  const { scan, ContactUserInfoPage } = await scanner(bob);
  const pubkey = ann.signer.publicKey;
  const link = createModuleActionURI(pubkey);
  const log = vi.spyOn(console, 'warn').mockReturnValue();
  const harmful = [
    link.replace('vl_chat', 'vl_login'),
    link.replace('contactUserInfoPage', 'deleteAccount'),
    link.replace(pubkey, pubkey.slice(1)),
    link.replace(/params=.*/, 'params=%'),
    'varlo://moduleAction',
  ];
  for (const text of harmful) expect(await scan.analysis(text)).toBe(false);
  expect(log).toHaveBeenCalledTimes(harmful.length);
  expect(ContactUserInfoPage).not.toHaveBeenCalled();
  expect(await scan.analysis(link.replace('moduleaction', 'moduleAction'))).toBe(true);
  expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey });
});

const walletCode = (relay: string) =>
  `nostr+walletconnect://${'ab'.repeat(32)}?relay=${relay}&secret=${'cd'.repeat(32)}`;

extendedTest("a wallet's code connects it, once its owner agrees", async ({ ann, peers }) => {
  const question = vi.mocked(KnAlertDialog.show).mockResolvedValueOnce(false);
  const relay = peers.relayUrl.replace('127.0.0.1', 'localhost');
  const code = walletCode(relay);
  const walletOf = () => ann.core.account.me.nwcURI;
  const connected = () => [...ann.core.circle.connect.webSockets.keys()];
  const { scan, overlays } = await scanner(ann);

  expect(await scan.analysis(code)).toBe(true);
  expect([walletOf(), connected()]).toEqual([undefined, [peers.relayUrl]]);
  expect(await scan.analysis(` ${code} `)).toBe(true);
  expect([walletOf(), connected()]).toEqual([code, [peers.relayUrl, relay]]);
  await ann.enterCircle(peers.relayUrl);
  expect([walletOf(), connected().toSorted()]).toEqual([code, [peers.relayUrl, relay]]);

  expect(await scan.analysis(walletCode('relay'))).toBe(true);
  expect(overlays.headsUp.value).toMatchObject({
    text: expect.stringContaining('process_nwc_scan'),
  });
  expect(walletOf()).toBe(code);
  expect(question).toHaveBeenCalledTimes(2);
});

reducedTest(
  "a wallet's code means nothing where wallets are for nothing",
  async ({ ann, peers }) => {
    const { scan } = await scanner(ann);
    expect(await scan.analysis(walletCode(peers.relayUrl))).toBe(false);
  },
);

test('an invitation leads into its circle, and its key package starts the next chat', async ({
  ann,
  bob,
  peers,
}) => {
  const { scan, ContactUserInfoPage, overlays } = await scanner(bob);
  const keyPackage = await ann.core.groups.keyPackages.createPermanentKeyPackage();
  const pubkey = ann.signer.publicKey;
  const link = {
    type: 'oneTime',
    keypackage: keyPackage.encodedKeyPackage,
    relay: peers.relayUrl,
  } as const;
  await bob.leaveCircle();
  vi.spyOn(console, 'error').mockReturnValue();

  await scan.analysis(InviteLink.write(ORIGIN, { ...link, pubkey: bob.signer.publicKey }));
  expect(overlays.headsUp.value?.text).toContain('failed_to_process_invite_link');
  expect(ContactUserInfoPage).not.toHaveBeenCalled();

  const invitation = InviteLink.write(ORIGIN, { ...link, pubkey });
  const waiting = new WaitingLinks(bob.client.cache);
  waiting.keep(invitation);
  ContactUserInfoPage.mockReturnValue(new Promise(() => {})); // the page is never closed
  void scan.analysis(invitation);
  await vi.waitFor(() => expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey }));
  expect(waiting.invitation, 'the next start would follow it again').toBeUndefined();
  const { store } = bob.core.groups.keyPackages;
  const { encodedKeyPackage } = keyPackage;
  expect(await store.findForNextChat(pubkey)).toMatchObject({ encodedKeyPackage });
});

test('an invitation holds nobody up whose relay is gone', async ({ ann, bob }) => {
  const { scan, ContactUserInfoPage } = await scanner(bob);
  const { encodedKeyPackage } = await ann.core.groups.keyPackages.createPermanentKeyPackage();
  const pubkey = ann.signer.publicKey;
  const relay = 'ws://127.0.0.1:1';
  const link = { type: 'oneTime', keypackage: encodedKeyPackage, pubkey, relay } as const;
  await scan.analysis(InviteLink.write(ORIGIN, link));
  expect(ContactUserInfoPage).toHaveBeenCalledExactlyOnceWith({ pubkey });
});

test('nobody learns who opens a link to a circle before they agree to join', async ({
  bob,
  peers,
}) => {
  const { scan, overlays } = await scanner(bob);
  const { invitationCode: code, members } = peers.tenants.create('trap');
  const relay = `${peers.hostedBase.replace('http', 'ws')}/trap`;
  const link = InviteLink.write(ORIGIN, { type: 'circle', code, relay });
  const question = vi.mocked(KnAlertDialog.show).mockResolvedValueOnce(false);
  await scan.analysis(link);
  expect(members.size).toBe(0);

  // What is signed for a stranger's server would open the operator's, too.
  vi.spyOn(console, 'error').mockReturnValue();
  await scan.analysis(InviteLink.write(ORIGIN, { type: 'circle', code, relay: peers.relayUrl }));
  expect(members.size).toBe(0);
  expect(overlays.headsUp.value?.text).toContain('failed_to_process_invite_link');

  question.mockClear();
  await scan.analysis(link);
  expect(members.has(bob.signer.publicKey)).toBe(true);
  expect(bob.client.login.currentCircle?.relayUrl).toBe(relay);
  expect(question).toHaveBeenCalledTimes(1);

  await scan.analysis(link); // in the circle itself there is no question
  expect(question).toHaveBeenCalledTimes(1);
});

test('whoever is sent on to another circle than the link says reads where it leads', async ({
  bob,
  peers,
}) => {
  const { scan } = await scanner(bob);
  const relayUrl = 'wss://elsewhere.example';
  vi.spyOn(CircleApi.prototype, 'joinWithInvitationCode').mockResolvedValue({
    tenantId: 'elsewhere',
    relayUrl,
    memberPubkey: bob.signer.publicKey,
    role: 'member',
    addedVia: 'invitation',
  });
  const question = vi.mocked(KnAlertDialog.show).mockResolvedValueOnce(true);
  question.mockResolvedValueOnce(false);
  const relay = `${peers.hostedBase.replace('http', 'ws')}/family`;
  await scan.analysis(InviteLink.write(ORIGIN, { type: 'circle', code: 'x', relay }));
  const contents = question.mock.calls.map(([, , options]) => options?.content);
  expect(contents).toEqual([
    expect.stringContaining('join_circle_dialog_content'),
    expect.stringContaining('join_other_circle_dialog_content'),
  ]);
});

test('a long text holds nobody up', () => {
  const slashes = `${'/'.repeat(100_000)}x`;
  const start = performance.now();
  identifierIn(slashes);
  InviteLink.read(`${ORIGIN}/s/invite?code=x&relay=${slashes}`, ORIGIN);
  expect(performance.now() - start).toBeLessThan(1000);
});

test.each([
  ['npub1abc', 'npub1abc'],
  [' nostr:npub1abc', 'npub1abc'],
  ['nostr://npub1abc', 'npub1abc'],
  ['sovna:nprofile1abc', 'nprofile1abc'],
  ['sovna://nostr?value=npub1abc', 'npub1abc'],
  ['https://example.com/people/npub1abc/?from=list', 'npub1abc'],
  ['', ''],
])('"%s" is about "%s"', (text, identifier) => {
  expect(identifierIn(text)).toBe(identifier);
});

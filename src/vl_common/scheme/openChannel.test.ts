import { bech32 } from '@scure/base';
import { expect, onTestFinished, vi } from 'vitest';
import { startPeers } from '../../../dev/startPeers.ts';
import { reducedOperator, extendedTest as test } from '../../../tests/clients/clients.ts';
import { appOf, keepChats } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { eventually } from '../../../tests/support/eventually.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../nostr/Event.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { ChatSessionModelISAR } from '../hub/ChatSessionModelISAR.ts';
import { ChatSessionUtils } from '../hub/ChatSessionUtils.ts';
import { kindOf } from '../hub/chatKinds.ts';
import { ScanUtils } from './ScanUtils.ts';

/** Returns a link to a channel, as other apps write it. */
function linkTo(id: string, relay: string, kind = 40): string {
  const relayBytes = new TextEncoder().encode(relay);
  const bytes = [0, 32, ...Buffer.from(id, 'hex'), 1, relayBytes.length, ...relayBytes];
  const words = bech32.toWords(Uint8Array.from([...bytes, 3, 4, 0, 0, 0, kind]));
  return `nostr:${bech32.encode('nevent', words, false)}`;
}

/** Creates a channel with a clock that is ahead. */
async function createChannel({ core, signer }: Person, relay: string, name: string) {
  const content = JSON.stringify({ name });
  const createdAt = currentUnixTimestampSeconds() + 600;
  const event = await Event.from({ kind: 40, content, createdAt }, signer);
  await core.circle.connect.connectRelays([relay], 'temp');
  await core.circle.connect.sendEvent(event, { toRelays: [relay] });
  return event;
}

/** Returns a scanner, with the chats that it opens and what it says. */
async function scanner(person: Person) {
  const app = appOf(person);
  const opened: ChatSessionModelISAR[] = [];
  const ChatMessagePage = async (session: ChatSessionModelISAR) => void opened.push(session);
  vi.spyOn(app.modules, 'module').mockReturnValue({ ChatMessagePage } as never);
  return { scan: new ScanUtils(app), opened, said: () => app.overlays.headsUp.value?.text };
}

test('a link leads into its channel, which then stays in the list', async ({ ann, bob, peers }) => {
  const { relayUrl, ...elsewhere } = await startPeers();
  onTestFinished(elsewhere.close);
  keepChats(bob);
  await bob.enterCircle(peers.relayUrl);
  const { scan, opened, said } = await scanner(bob);
  const here = await createChannel(ann, peers.relayUrl, 'Trains');
  const there = await createChannel(ann, relayUrl, 'Ships');
  const question = vi.spyOn(KnAlertDialog, 'show').mockResolvedValue(false);
  onTestFinished(() => question.mockRestore());

  expect(await scan.analysis(linkTo(here.id, relayUrl))).toBe(true);
  expect(question).not.toHaveBeenCalled();
  expect(opened).toMatchObject([{ chatId: here.id, chatType: 2 }]);
  const message = { kind: 42, tags: [['e', here.id, '', 'root']], content: 'All aboard' };
  await ann.core.circle.connect.sendEvent(await Event.from(message, ann.signer));
  const row = () => bob.client.hub.sessions?.getSessionModel(here.id);
  await eventually(async () => expect(await row()).toMatchObject({ content: 'All aboard' }));

  // Without the user's consent the channel's relay is not connected.
  expect(await scan.analysis(linkTo(there.id, relayUrl))).toBe(true);
  expect(bob.core.circle.connect.webSockets.has(relayUrl)).toBe(false);
  question.mockResolvedValue(true);
  await scan.analysis(linkTo(there.id, relayUrl));
  expect(opened).toHaveLength(2);
  await scan.analysis(linkTo('ab'.repeat(32), relayUrl));
  expect(said()).toContain('channel_not_found');
  vi.spyOn(bob.core.channels, 'find').mockRejectedValueOnce(new Error('The database is closed'));
  await scan.analysis(linkTo('ab'.repeat(32), relayUrl));
  expect(said()).toContain('failed_to_process_group_scan');
  question.mockClear();
  await scan.analysis(linkTo('cd'.repeat(32), `${peers.relayUrl}/`));
  expect(question).not.toHaveBeenCalled();
  expect(await scan.analysis(linkTo(here.id, relayUrl, 1))).toBe(false);

  // The chats keep their names after the operator has closed its circles to other apps.
  await bob.restartApp(reducedOperator(peers));
  keepChats(bob);
  await bob.enterCircle(peers.relayUrl);
  const { core } = bob;
  const rows = await bob.client.hub.sessions?.sessionList();
  const names = rows?.map((row) => ChatSessionUtils.nameOf(kindOf(row).entityOf(row, core).value));
  expect(names?.sort()).toEqual(['Ships', 'Trains']);
  expect(core.circle.connect.webSockets.has(relayUrl)).toBe(false);
  expect(await (await scanner(bob)).scan.analysis(linkTo(here.id, relayUrl))).toBe(false);
});

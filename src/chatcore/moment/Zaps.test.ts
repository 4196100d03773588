import { bech32 } from '@scure/base';
import { expect, onTestFinished, vi } from 'vitest';
import { startPeers } from '../../../dev/startPeers.ts';
import { extendedTest, reducedTest } from '../../../tests/clients/clients.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { eventually } from '../../../tests/support/eventually.ts';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { lastText } from '../../nostr/codecs/reading.ts';
import { Event } from '../../nostr/Event.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { newMessage } from '../chat/messages/MessageDBISAR.ts';
import { NotificationDBISAR } from './NotificationDBISAR.ts';
import { ZapRecordsDBISAR } from './ZapRecordsDBISAR.ts';

let count = 0;

async function publish({ core }: Person, event: Event): Promise<Event> {
  const { connect, relay } = core.circle;
  expect(await connect.sendEvent(event, { toRelays: [relay] })).toMatchObject({ status: true });
  return event;
}

/** What a service tells relays when `payer` has paid 1,000 satoshis. */
async function receiptOf(service: Signer, payer: Signer, recipient: string, eventId = '') {
  const request = await Event.from({ kind: 9734, tags: [['p', recipient]] }, payer);
  const tags = [
    ['bolt11', bech32.encode('lnbc10u', [++count], false)],
    ['description', JSON.stringify(Event.toJson(request))],
    ['p', recipient],
    ['P', payer.publicKey],
    ...(eventId ? [['e', eventId]] : []),
  ];
  return Event.from({ kind: 9735, tags }, service);
}

/** Stands in for all Lightning services: `nostrPubkey` signs receipts. Returns the addresses that were asked for. */
function serve({ client }: Person, nostrPubkey: string): string[] {
  const asked: string[] = [];
  const answer = vi.spyOn(client.needs, 'httpFetch').mockImplementation(async (url) => {
    if (url.includes('/.well-known/')) asked.push(url);
    return Response.json({ allowsNostr: true, nostrPubkey, callback: url, minSendable: 1 });
  });
  onTestFinished(() => answer.mockRestore());
  return asked;
}

const zapsOf = ({ core }: Person) => core.circle.database.find(ZapRecordsDBISAR);

extendedTest(
  'money counts for the message or the note that it was paid for, also what the user pays',
  async ({ ann, bob, peers }) => {
    const service = await newSigner();
    const [me, other] = [ann.signer.publicKey, bob.signer.publicKey];
    const asked = serve(ann, service.publicKey);
    serve(bob, service.publicKey);
    const { messages, notes } = ann.core;
    const messageId = 'ab'.repeat(32);
    messages.saveMessageToDB(newMessage({ messageId }));
    const note = await Event.from({ kind: 1, tags: [['p', me]] }, bob.signer);
    await publish(bob, note);
    await eventually(async () => expect(await notes.get(note.id)).toBeDefined());

    await publish(bob, await receiptOf(service, bob.signer, me, messageId));
    const paid = await receiptOf(service, ann.signer, other, note.id);
    await publish(bob, paid);
    await eventually(async () => {
      const message = await messages.loadMessageDBFromDB(messageId);
      expect(message?.zapEventIds).toHaveLength(1);
      expect(await notes.get(note.id)).toMatchObject({ zapAmount: 1000, zapCountByMe: 1 });
    });
    const { host } = new URL(peers.fileUrl);
    const addresses = [ann, bob].map(({ signer }) => {
      const name = Nip19.encodePubkey(signer.publicKey);
      return `https://${host}/.well-known/lnurlp/${name}`;
    });
    expect(asked.toSorted()).toEqual(addresses.toSorted());

    await ann.enterCircle(peers.relayUrl);
    await publish(bob, await Event.from({ ...paid, createdAt: paid.createdAt + 1 }, service));
    await publish(bob, await receiptOf(service, bob.signer, me));
    await eventually(async () => expect(await zapsOf(ann)).toHaveLength(3));
    await ann.enterCircle(peers.relayUrl);
    expect(await ann.core.notes.get(note.id)).toMatchObject({ zapAmount: 1000, zapCount: 1 });
    expect(asked).toHaveLength(2);
    const isForNote = 'WHERE kind = 9735 AND associatedNoteId = ?';
    const told = await ann.core.circle.database.find(NotificationDBISAR, isForNote, [note.id]);
    expect(told).toContainEqual(expect.objectContaining({ author: me, zapAmount: 1000 }));
  },
);

extendedTest(
  'nobody but the service that takes the money can say that there was some',
  async ({ ann, bob, peers }) => {
    const [service, forger] = [await newSigner(), await newSigner()];
    const [me, other] = [ann.signer.publicKey, bob.signer.publicKey];
    const asked = serve(ann, service.publicKey);
    serve(bob, service.publicKey);
    await publish(bob, await receiptOf(forger, bob.signer, me));
    await publish(bob, await receiptOf(forger, bob.signer, me));
    // For somebody else, whose own service says whatever they want.
    const { tags } = await receiptOf(service, bob.signer, other);
    await publish(bob, await Event.from({ kind: 9735, tags: [['p', me], ...tags] }, service));
    const genuine = await receiptOf(service, bob.signer, me);
    await publish(bob, genuine);
    await eventually(async () => expect(await zapsOf(ann)).toHaveLength(1));
    await ann.enterCircle(peers.relayUrl);
    expect(await zapsOf(ann)).toMatchObject([{ bolt11: lastText(genuine.tags, 'bolt11') }]);
    expect(asked).toHaveLength(1);
  },
);

extendedTest(
  'money is not forgotten because a service does not answer',
  async ({ ann, bob, peers }) => {
    const log = vi.spyOn(console, 'error').mockReturnValue();
    onTestFinished(() => log.mockRestore());
    const service = await newSigner();
    serve(bob, service.publicKey);
    const failing = vi.spyOn(ann.client.needs, 'httpFetch').mockRejectedValue(new Error('Offline'));
    await publish(bob, await receiptOf(service, bob.signer, ann.signer.publicKey));
    await eventually(() => expect(failing).toHaveBeenCalled());
    await ann.leaveCircle();
    serve(ann, service.publicKey);
    await ann.enterCircle(peers.relayUrl);
    await eventually(async () => expect(await zapsOf(ann)).toHaveLength(1));
  },
);

reducedTest(
  'nobody asks for notes and money where the operator has not opened the circle',
  async ({ ann }) => {
    const asked: string[] = [];
    const peers = await startPeers({ log: (line) => asked.push(line) });
    onTestFinished(peers.close);
    await ann.enterCircle(peers.relayUrl);
    await eventually(() => expect(asked.join()).toContain('[1059]'));
    await ann.leaveCircle();
    expect(asked.join()).not.toContain('9735]');
  },
);

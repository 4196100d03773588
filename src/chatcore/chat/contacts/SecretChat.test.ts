import { expect, vi } from 'vitest';
import * as clients from '../../../../tests/clients/clients.ts';
import type { Person } from '../../../../tests/clients/Person.ts';
import { eventually } from '../../../../tests/support/eventually.ts';
import { Nip17 } from '../../../nostr/codecs/chats/Nip17.ts';
import { Event } from '../../../nostr/Event.ts';
import { generateNewKeychain, type Keychain } from '../../../nostr/Keychain.ts';
import { put } from '../../common/database/recordType.ts';
import { ChatType } from '../messages/MessageDBISAR.ts';
import {
  newSecretSession,
  SecretSessionDBISAR,
  SecretSessionStatus as Status,
} from './SecretSessionDBISAR.ts';

// These chats have keys of their own, with which nobody is known to a relay: only some relays still hand them out.
const relayOptions = { authentication: 'never' } as const;
const extendedTest = clients.extendedTest.extend({ relayOptions });
const reducedTest = clients.reducedTest.extend({ relayOptions });

const sessionId = 'ab'.repeat(32);
const [REQUEST, ACCEPT, CLOSE, UPDATE] = [10100, 10101, 10103, 10104];

/** In seconds. Each event is newer than the last one. */
let time = Math.floor(Date.now() / 1000) - 1000;

/** Another app on the phone of `author`. What it sends returns the id of its gift wrap. */
function otherApp(author: Person, reader: Person) {
  const { nostr } = author.client.needs;
  const { signer } = author;
  const { connect, relay } = author.core.circle;
  const send = async (event: Event, wrapping: { receiver: string; privateKey?: string }) => {
    const wrap = await Nip17.encode(event, wrapping, signer, nostr);
    expect(await connect.sendEvent(wrap, { toRelays: [relay] })).toMatchObject({ status: true });
    return wrap.id;
  };
  return {
    newAlias: () => generateNewKeychain(nostr),
    async shareKey(alias: Keychain, peer: string): Promise<Keychain> {
      const secret = await nostr.shareSecret(alias.private, peer);
      return { private: secret, public: await nostr.getPublicKey(secret) };
    },
    async write(content: string, { public: receiver, private: privateKey }: Keychain) {
      const message = { content, receiver: reader.signer.publicKey, createdAt: ++time };
      return send(await Nip17.encodeInnerEvent(message, signer), { receiver, privateKey });
    },
    async step(kind: number, id: string, alias = '', terms = {}) {
      const receiver = reader.signer.publicKey;
      const tags = [
        ['p', receiver, alias],
        ['e', id],
      ];
      const draft = { kind, tags, content: JSON.stringify(terms), createdAt: ++time };
      const event = await Event.from(draft, signer);
      return { id: event.id, wrapId: await send(event, { receiver }) };
    },
  };
}

/** Stores a session as an earlier version has left it, and enters the circle anew. Returns the keys of the two. */
async function store(reader: Person, author: Person, changes: Partial<SecretSessionDBISAR> = {}) {
  const app = otherApp(author, reader);
  const [mine, theirs] = [await app.newAlias(), await app.newAlias()];
  const shared = await app.shareKey(theirs, mine.public);
  const session = newSecretSession({
    sessionId,
    toPubkey: author.signer.publicKey,
    myAliasPubkey: mine.public,
    myAliasPrivkey: mine.private,
    toAliasPubkey: theirs.public,
    shareSecretKey: shared.private,
    sharePubkey: shared.public,
    lastUpdateTime: time,
    status: Status.active,
    ...changes,
  });
  await reader.core.circle.database.write(put(SecretSessionDBISAR, session));
  return { app, mine, theirs, shared };
}

const textsOf = async ({ core }: Person) => {
  const messages = await core.messages.loadMessagesFromDB({ groupId: sessionId });
  return messages.map(({ decryptContent }) => decryptContent);
};

const sessionOf = async ({ core }: Person, id = sessionId) => {
  const isThis = 'WHERE sessionId = ?';
  return (await core.circle.database.find(SecretSessionDBISAR, isThis, [id]))[0];
};

extendedTest(
  'a secret chat goes on under a new key, nothing written before is missed, and its end is the end',
  async ({ ann, bob, peers }) => {
    const { app, mine, shared } = await store(ann, bob);
    await ann.leaveCircle();
    await app.write('Before', shared);
    const alias = await app.newAlias();
    await app.step(UPDATE, sessionId, alias.public);
    const next = await app.shareKey(alias, mine.public);
    await app.write('After', next);

    const told = vi.spyOn(ann.callBacks.contacts, 'secretChatMessageCallBack');
    await ann.enterCircle(peers.relayUrl);
    await eventually(async () => expect(await textsOf(ann)).toEqual(['After', 'Before']));
    const place = {
      chatType: ChatType.secretChat,
      groupId: sessionId,
      sender: bob.signer.publicKey,
    };
    expect(told).toHaveBeenCalledTimes(2);
    expect(told).toHaveBeenCalledWith(expect.objectContaining(place));

    await app.step(CLOSE, sessionId);
    await eventually(async () => expect((await sessionOf(ann))?.status).toBe(Status.closed));
    const { seenEventIds } = ann.core.circle.eventCache;
    const late = await app.write('Too late', next);
    await eventually(() => expect(seenEventIds).toContain(late));
    const { wrapId } = await app.step(ACCEPT, sessionId, alias.public);
    await eventually(() => expect(seenEventIds).toContain(wrapId));
    await ann.enterCircle(peers.relayUrl);
    expect(await textsOf(ann)).toEqual(['After', 'Before']);
    expect((await sessionOf(ann))?.status).toBe(Status.closed);
  },
);

reducedTest(
  'what is stored is read without the switch, but nobody can change it',
  async ({ ann, bob, peers }) => {
    const { app, shared } = await store(ann, bob);
    await ann.enterCircle(peers.relayUrl);
    await app.step(CLOSE, sessionId);
    await app.write('Hello', shared);
    await eventually(async () => expect(await textsOf(ann)).toEqual(['Hello']));
    expect((await sessionOf(ann))?.status).toBe(Status.active);
  },
);

extendedTest(
  'whoever has no key of their own answers an update with one',
  async ({ ann, bob, peers }) => {
    const { app } = await store(ann, bob, { myAliasPubkey: '', myAliasPrivkey: '' });
    await ann.enterCircle(peers.relayUrl);
    const answered = vi.fn();
    const handle = vi.spyOn(bob.signer, 'openGiftWrap');
    const alias = await app.newAlias();
    await app.step(UPDATE, sessionId, alias.public);
    await eventually(async () => {
      const { myAliasPubkey = '', sharePubkey } = (await sessionOf(ann)) ?? {};
      expect((await app.shareKey(alias, myAliasPubkey)).public).toBe(sharePubkey);
    });
    for (const { value } of handle.mock.settledResults) answered(value);
    const { myAliasPubkey } = (await sessionOf(ann)) ?? {};
    expect(answered).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        kind: UPDATE,
        tags: [
          ['p', bob.signer.publicKey, myAliasPubkey],
          ['e', sessionId],
        ],
      }),
    );
  },
);

extendedTest(
  'a stranger opens no session by asking for one, and makes the app call nobody',
  async ({ ann, cid, peers }) => {
    const { step, newAlias } = otherApp(cid, ann);
    const elsewhere = peers.relayUrl.replace('127.0.0.1', 'localhost');
    const alias = await newAlias();
    const { id } = await step(REQUEST, '', alias.public, { r: elsewhere });
    await eventually(async () => expect((await sessionOf(ann, id))?.status).toBe(Status.requested));
    const { seenEventIds } = ann.core.circle.eventCache;
    for (const kind of [UPDATE, ACCEPT]) {
      const { wrapId } = await step(kind, id, alias.public);
      await eventually(() => expect(seenEventIds).toContain(wrapId));
    }
    await ann.enterCircle(peers.relayUrl);
    expect(await sessionOf(ann, id)).toMatchObject({ status: Status.requested, sharePubkey: '' });
    expect([...ann.core.circle.connect.webSockets.keys()]).toEqual([peers.relayUrl]);
  },
);

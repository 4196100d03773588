import { expect } from 'vitest';
import { test } from '../../../../tests/clients/clients.ts';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../nostr/Event.ts';
import { fetchEvents } from './askRelays.ts';
import { RelayKind } from './RelayKind.ts';

test('a relay cannot answer with what somebody else has signed', async ({ ann, bob }) => {
  const wanted = await Event.from({ kind: 10443, content: 'Bob' }, bob.signer);
  const other = await Event.from({ kind: 10443, content: 'Eve' }, await newSigner());
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type !== 'REQ') return;
    for (const event of [other, wanted]) say('EVENT', id, Event.toJson(event));
    say('EOSE', id);
  });
  const { connect } = ann.core.circle;
  await connect.connectRelays([relay.url], RelayKind.temp);
  for (const filter of [{ ids: [wanted.id] }, { authors: [bob.signer.publicKey] }]) {
    const found = await fetchEvents(connect, filter, [relay.url]);
    expect(found.map(({ content }) => content)).toEqual(['Bob']);
  }
});

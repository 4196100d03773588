import { expect } from 'vitest';
import { localOperator } from '../../../../dev/localOperator.ts';
import { test } from '../../../../tests/clients/clients.ts';
import { Person } from '../../../../tests/clients/Person.ts';
import { newSigner } from '../../../../tests/support/newSigner.ts';
import { ScriptedRelay } from '../../../../tests/support/ScriptedRelay.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../nostr/Event.ts';
import { RelayKind } from '../network/RelayKind.ts';

const RELAY = 'wss://relay.example';
const MINT = 'mint.example';
const NOW = currentUnixTimestampSeconds();

test('what the operator has published last counts, now and after a restart', async ({ peers }) => {
  const [publisher, stranger] = await Promise.all([newSigner(), newSigner()]);
  const publish = async (
    content: object,
    age: number,
    signer = publisher,
    name = 'varlo-config',
  ) => {
    const draft = {
      kind: 30078,
      tags: [['d', name]],
      content: JSON.stringify(content),
      createdAt: NOW - age,
    };
    return Event.toJson(await Event.from(draft, signer));
  };
  const events = await Promise.all([
    publish({ wssdnsnew: 'first.example', mintdnsnew: 'mint.first.example' }, 200),
    publish({ wssdnsnew: 'second.example' }, 100),
    publish({ wssdnsnew: 'old.example' }, 150),
    publish({ wssdnsnew: 'foreign.example' }, 0, stranger),
    publish({ wssdnsnew: 'other.example' }, 0, publisher, 'other'),
  ]);
  const general = await ScriptedRelay.start((say, type, id, filter) => {
    if (type !== 'REQ' || !filter['#d']) return; // others ask for other things
    for (const event of events) say('EVENT', id, event);
    say('EOSE', id);
  });

  const operator = localOperator(peers);
  operator.publisherKey = publisher.publicKey;
  operator.endpoints.publicRelay = { address: RELAY, alias: 'wss://10.0.0.1' };
  operator.endpoints.mintHost = { address: MINT, alias: '10.0.0.2' };
  const ann = await Person.signUp(operator);
  const { hostAliases } = ann.client.needs;
  expect(hostAliases.get(RELAY)).toBe('wss://10.0.0.1');

  await ann.enterCircle(peers.relayUrl);
  await ann.core.circle.connect.connectRelays([general.url], RelayKind.general);
  await expect.poll(() => general.heardOf('CLOSE').length).toBe(1);
  expect(hostAliases.get(RELAY)).toBe('wss://second.example');
  expect(hostAliases.get(MINT)).toBe('10.0.0.2');

  hostAliases.clear();
  await ann.enterCircle(peers.relayUrl);
  expect(hostAliases.get(RELAY)).toBe('wss://second.example');
  await ann.leaveCircle();
});

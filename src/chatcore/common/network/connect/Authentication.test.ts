import { expect, onTestFinished, test, vi } from 'vitest';
import { startPeers } from '../../../../../dev/startPeers.ts';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { type Script, ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../../nostr/Event.ts';
import { readFrames } from '../../../../nostr/worker/readFrames.ts';
import { withResolvers } from '../../../../platform/threads/withResolvers.ts';
import { fetchEvents } from '../askRelays.ts';
import { RelayKind } from '../RelayKind.ts';
import { Authentication } from './Authentication.ts';

const newEvent = async () => Event.from({ kind: 9, content: 'Hi' }, await newSigner());

async function startStrictRelay() {
  const peers = await startPeers({ authentication: 'always' });
  onTestFinished(peers.close);
  return peers;
}

test('a relay for known users serves us, in both directions', async () => {
  const { relayUrl } = await startStrictRelay();
  const connect = await newConnect();
  await connect.connect(relayUrl, RelayKind.circleRelay);
  const results = await Promise.all(
    [newEvent(), newEvent()].map(async (event) => connect.sendEvent(await event)),
  );
  expect(results.map(({ status }) => status)).toEqual([true, true]);

  const reader = await newConnect();
  await reader.connect(relayUrl, RelayKind.circleRelay);
  const heard: unknown[] = [];
  reader.addSubscription([{ kinds: [9] }], ({ content }) => void heard.push(content), {
    eoseCallBack: ({ status }) => void heard.push(status),
  });
  await eventually(() => expect(heard).toEqual(['Hi', 'Hi', true]));
});

test('a relay that is only asked about somebody does not learn who asks', async () => {
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type === 'REQ') say('CLOSED', id, 'auth-required: who are you?');
  });
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.temp);
  relay.say('AUTH', 'a challenge');
  const answered = fetchEvents(connect, { kinds: [0] }, [relay.url]);
  const name = 'RefusedQuestionError'; // people read the relay's words
  await expect(answered).rejects.toMatchObject({ name, message: 'auth-required: who are you?' });
  expect(relay.heardOf('AUTH')).toEqual([]);
});

test('the user is named once, and only to a relay that insists', async () => {
  let isStrict = false;
  const script: Script = (say, type, event) => {
    if (type === 'AUTH') isStrict = false;
    if (isStrict) say('OK', event.id, false, 'auth-required: who are you?');
    else say('OK', event.id, true, '');
  };
  const relay = await ScriptedRelay.start(script);
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  relay.say('AUTH', 'a challenge');
  await connect.sendEvent(await newEvent());
  expect(relay.heardOf('AUTH')).toEqual([]);

  isStrict = true;
  await Promise.all([1, 2, 3].map(async () => connect.sendEvent(await newEvent())));
  expect(relay.heardOf('AUTH')).toMatchObject([
    {
      kind: 22242,
      tags: [
        ['relay', relay.url],
        ['challenge', 'a challenge'],
      ],
    },
  ]);
});

test('a relay that is lost between its challenge and the answer gets only that to its next one', async () => {
  const { relay, relayUrl } = await startStrictRelay();
  const signer = await newSigner();
  const signEvent = signer.signEvent.bind(signer);
  const { promise: hesitation, resolve: sign } = withResolvers();
  const spy = vi.spyOn(signer, 'signEvent').mockImplementationOnce(async (event) => {
    await hesitation;
    return signEvent(event);
  });
  const connect = await newConnect({ signer });
  await connect.connect(relayUrl, RelayKind.circleRelay);
  const result = connect.sendEvent(await newEvent());
  await eventually(() => expect(spy).toHaveBeenCalled());
  relay.drop();
  await eventually(() => expect(connect.relays([RelayKind.circleRelay])).toEqual([]));
  sign();
  expect((await result).status).toBe(true);
  expect(spy).toHaveBeenCalledTimes(2);
});

test('after a signer that failed, the next refusal tries again', async () => {
  const { relayUrl } = await startStrictRelay();
  const signer = await newSigner();
  vi.spyOn(signer, 'signEvent').mockRejectedValueOnce(new Error('The signer does not answer'));
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const connect = await newConnect({ signer });
  await connect.connect(relayUrl, RelayKind.circleRelay);
  const first = connect.sendEvent(await newEvent());
  await eventually(() => expect(log).toHaveBeenCalledOnce());
  const second = connect.sendEvent(await newEvent());
  expect((await second).status).toBe(true);
  expect((await first).status).toBe(true);
});

test('a relay that has dropped the name of the user without a word gets it again when it still asks', async () => {
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const sent: string[] = [];
  const listener = { accepted: () => {}, refused: () => {} };
  const send = (frame: string) => void sent.push(frame);
  const authentication = new Authentication('wss://relay', await newSigner(), send, listener);
  await authentication.challenged('a challenge');
  for (const time of [0, 5000, 11_000, 12_000]) {
    now = time;
    await authentication.authenticate();
  }
  expect(sent).toHaveLength(2);
  expect(sent[1]).toBe(sent[0]);
});

test('a relay that refuses whoever we are is asked twice, and its answer told', async () => {
  const relay = await ScriptedRelay.start((say, type, event) => {
    if (type === 'AUTH') say('OK', event.id, true, '');
    if (type !== 'EVENT') return;
    say('AUTH', crypto.randomUUID());
    say('OK', event.id, false, 'auth-required: members only');
  });
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  const { message } = await connect.sendEvent(await newEvent());
  expect(message).toBe('auth-required: members only');
  expect(relay.heardOf('EVENT')).toHaveLength(2);
  expect(relay.heardOf('AUTH')).toHaveLength(1);
});

test('whoever sets their clock right is known to a relay that refused them for the date', async () => {
  let isClockRight = false;
  const relay = await ScriptedRelay.start((say, type, event) => {
    const isKnown = relay.heardOf('AUTH').length === 2;
    if (type === 'AUTH') say('OK', event.id, isClockRight, 'invalid: created_at is too far off');
    if (type === 'EVENT') say('OK', event.id, isKnown, 'auth-required: who are you?');
  });
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  relay.say('AUTH', 'a challenge');
  expect((await connect.sendEvent(await newEvent())).status).toBe(false);
  isClockRight = true;
  expect((await connect.sendEvent(await newEvent())).status).toBe(true);
});

test('a question that came too soon is not given up, though its refusal is read after the acceptance', async () => {
  const refusal = 'auth-required: who are you?';
  const relay = await ScriptedRelay.start((say, type, first) => {
    const [, late] = relay.heardOf('REQ');
    const isKnown = relay.heardOf('AUTH').length > 0;
    if (type === 'REQ' && isKnown) say('EOSE', first);
    if (type === 'REQ' && !isKnown && first !== late) say('CLOSED', first, refusal);
    if (type !== 'AUTH') return;
    say('CLOSED', late, refusal);
    say('OK', first.id, true, '');
  });
  const connect = await newConnect({
    readFrames: async (frames) => {
      const [, late] = relay.heardOf('REQ');
      // Other relays keep the worker busy.
      if (frames.includes(JSON.stringify(['CLOSED', late, refusal])))
        await new Promise((resolve) => setTimeout(resolve, 200));
      return readFrames(frames);
    },
  });
  await connect.connect(relay.url, RelayKind.circleRelay);
  relay.say('AUTH', 'a challenge');
  const answers = [0, 1].map(() => fetchEvents(connect, { kinds: [0] }, [relay.url]));
  expect(await Promise.all(answers)).toEqual([[], []]);
});

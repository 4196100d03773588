import { expect, test, vi } from 'vitest';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { type Script, ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { RelayKind } from '../RelayKind.ts';

const answer: Script = (say, type, id) => type === 'PING' && say('PONG', id);
const complain: Script = (say) => say('NOTICE', 'What is this?');
const speakOfElse: Script = (say) => say('NOTICE', '{"kind":20300}');

test.for<[name: string, script: Script, isAnswer: boolean]>([
  ['answers', answer, true],
  ['complains', complain, true],
  ['speaks of something else', speakOfElse, false],
])('a relay that %s', async ([, script, isAnswer]) => {
  const { url } = await ScriptedRelay.start(script);
  const connect = await newConnect();
  const [expected, patience] = isAnswer ? [expect.any(Number), 10_000] : [undefined, 100];
  expect(await connect.testRelayLatency(url, patience)).toEqual(expected);
  await connect.connect(url, RelayKind.dm);
  expect(await connect.testRelayLatency(url, patience)).toEqual(expected);
});

test('nobody there is no answer', async () => {
  const connect = await newConnect();
  expect(await connect.testRelayLatency('ws://127.0.0.1:9')).toBeUndefined();
  expect(await connect.testRelayLatency('no address')).toBeUndefined();
});

test('back in the app, relays that live do not wait for those that are silent', async () => {
  const relays = await Promise.all(
    [answer, answer, answer, () => {}, () => {}].map((script) => ScriptedRelay.start(script)),
  );
  const [alive, cut, gone] = relays as [ScriptedRelay, ScriptedRelay, ScriptedRelay];
  const connect = await newConnect();
  await Promise.all(relays.map(({ url }) => connect.connect(url, RelayKind.dm)));
  for (const caller of cut.callers) caller.terminate();
  await gone.close();
  await vi.waitFor(() => expect(connect.relays([RelayKind.dm])).toHaveLength(3));

  const [caller] = alive.callers;
  let isOver = false;
  const check = connect.checkAndReconnectIfNeeded().then(() => {
    isOver = true;
  });
  expect(await connect.waitForRelayConnection({ relay: cut.url })).toBe(true);
  expect(isOver).toBe(false);
  await check;
  expect([...alive.callers]).toEqual([caller]);
});

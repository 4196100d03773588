import { expect, test, vi } from 'vitest';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { newConnect } from '../../../../../tests/support/newConnect.ts';
import { newSigner } from '../../../../../tests/support/newSigner.ts';
import { ScriptedRelay } from '../../../../../tests/support/ScriptedRelay.ts';
import { Event } from '../../../../nostr/Event.ts';
import { RelayKind } from '../RelayKind.ts';

test('what a relay sends after it has said that this was all is heard, unless nobody wants it any more', async () => {
  const relay = await ScriptedRelay.start();
  const connect = await newConnect();
  await connect.connect(relay.url, RelayKind.circleRelay);
  const heard: string[] = [];
  const ask = (closeSubscription: boolean) => {
    const callBack = ({ content }: Event) => void heard.push(content);
    return connect.addSubscriptions({ [relay.url]: [{ kinds: [9] }] }, callBack, {
      closeSubscription,
    });
  };
  const signer = await newSigner();
  const say = async (id: string, content: string) =>
    relay.say('EVENT', id, Event.toJson(await Event.from({ kind: 9, content }, signer)));

  const [question, followed] = [ask(true), ask(false)];
  await say(question, 'One');
  for (const id of [question, followed]) relay.say('EOSE', id);
  await say(question, 'Two');
  await eventually(() => expect(relay.heardOf('CLOSE')).toEqual([question]));
  await say(question, 'Three');
  await eventually(() => expect(heard).toEqual(['One', 'Two', 'Three']));

  connect.closeRequests(followed);
  await say(followed, 'Four');
  await say(question, 'Five');
  await eventually(() => expect(heard).toEqual(['One', 'Two', 'Three', 'Five']));
});

test('a relay that sends more than can be read is left for some seconds', async () => {
  const relay = await ScriptedRelay.start((say, type, id) => {
    if (type !== 'REQ') return;
    const forged = { created_at: 1, content: 'x'.repeat(1_000_000) };
    for (let i = 0; i < 40; i++) say('EVENT', id, { id: String(i).padStart(64, '0'), ...forged });
  });
  const readFrames = vi.fn(() => new Promise<never>(() => {}));
  const connect = await newConnect({ readFrames });
  await connect.connect(relay.url, RelayKind.circleRelay);
  connect.addSubscriptions({ [relay.url]: [{ kinds: [9] }] }, () => {});
  await eventually(() => expect(relay.callers.size).toBe(0));
  expect(connect.relays([RelayKind.circleRelay])).toEqual([]);
  await eventually(() => expect(connect.relays([RelayKind.circleRelay])).toEqual([relay.url]));
});

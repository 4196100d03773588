import { expect, test } from 'vitest';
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

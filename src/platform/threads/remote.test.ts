import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { byReference, offer, reach } from './remote.ts';

test('an answer arrives although nobody holds the object that was asked', async () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage = runInNewContext('gc');
  let finish = () => {};
  const slow = { work: () => new Promise<string>((resolve) => (finish = () => resolve('done'))) };
  const { port1, port2 } = new MessageChannel();
  offer(() => byReference(slow), port1);

  const answer = reach<() => Promise<typeof slow>>(port2)().then((object) => object.work());
  const nextTurn = () => new Promise((resolve) => setTimeout(resolve, 10));
  for (let turn = 0; turn < 10; turn++) await nextTurn().then(collectGarbage);
  finish();
  expect(await answer).toBe('done');
});

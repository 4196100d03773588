import { expect, test } from 'vitest';
import { nextTask } from './nextTask.ts';
import { oneAfterTheOther } from './oneAfterTheOther.ts';

test('tasks keep their order, also after one that has failed', async () => {
  const inTurn = oneAfterTheOther();
  const done: string[] = [];
  const slow = inTurn(async () => {
    await nextTask();
    done.push('slow');
    throw new Error('It fails');
  });
  const quick = inTurn(() => done.push('quick'));
  await expect(slow).rejects.toThrow('It fails');
  expect(await quick).toBe(2);
  expect(done).toEqual(['slow', 'quick']);
});

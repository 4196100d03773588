import { test as base, type TestContext } from 'vitest';
import { Phone } from './Phone.ts';

const somebody = async ({ task: _task }: TestContext, use: (phone: Phone) => Promise<void>) =>
  use(await Phone.create());

/** Each test names the people it needs. */
export const test = base.extend<{ ann: Phone; bob: Phone; cid: Phone; dan: Phone }>({
  ann: somebody,
  bob: somebody,
  cid: somebody,
  dan: somebody,
});

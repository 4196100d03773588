import { CircleType } from '../../src/chatcore/circle/Circle.ts';
import { longTask } from './longTask.ts';
import { painted, rest, shown } from './painted.ts';
import type { Screen } from './Screen.ts';

const TEXTS = 500;

/** Fifty people come near and write to everybody, while somebody reads. */
export const crowd: Screen = {
  store: (_, { client }) => client.login.joinCircle('', CircleType.meshchat),

  async measure({ client }) {
    ((await shown('li[aria-posinset] button')) as HTMLElement).click();
    await shown('textarea');
    await rest();
    const isThere = (text: string) =>
      [...document.querySelectorAll('[data-id]')].some((row) => row.textContent?.includes(text));
    const worker = new Worker(new URL('./crowdWorker.ts', import.meta.url), { type: 'module' });
    const longest = await longTask(async () => {
      worker.postMessage({ hub: client.needs.operator.meshHubUrl, texts: TEXTS });
      while (!isThere(`Text ${TEXTS - 1}`)) await painted();
    });
    return [`longest task while 50 people nearby greet and write ${TEXTS} texts: ${longest}`];
  },
};

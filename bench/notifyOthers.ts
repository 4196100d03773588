import type { Client } from '../src/app/Client.ts';
import { Member } from './Member.ts';
import { middleOf, RUNS } from './timing.ts';

/** Whether writing takes longer when it also wakes the phones of others. */
export async function notifyOthers(client: Client, [relay = '']: string[]): Promise<string[]> {
  const ann = await Member.create(client, relay);
  const group = await ann.createGroup(2);
  const ratios: number[] = [];
  const send = async (allowSendNotification: boolean) => {
    ann.core.circleConfig.saveConfig({ allowSendNotification });
    await new Promise((resolve) => setTimeout(resolve, 200)); // until that is stored, and the last one woken
    return ann.timeToFrame(group);
  };
  await send(true);
  while (ratios.length < RUNS) ratios.push((await send(true)) / (await send(false)));
  await ann.leave();
  const times = middleOf(ratios).toFixed(2);
  return [`send a text with "Notify others" on: ${times} times as long as with it off`];
}

import type { CoreCallBacks } from './CoreCallBacks.ts';
import type { CircleEntry } from './circle/CircleEntry.ts';

/** The same, and who hears of what happens there. */
export interface ChatCoreInitConfig extends CircleEntry {
  callBacks: CoreCallBacks;
}

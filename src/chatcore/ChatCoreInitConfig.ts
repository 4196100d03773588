import type { CoreCallBacks } from './CoreCallBacks.ts';
import type { CircleEntry } from './circle/CircleEntry.ts';

/** A `CircleEntry`, and the callbacks that tell what happens in the circle. */
export interface ChatCoreInitConfig extends CircleEntry {
  callBacks: CoreCallBacks;
}

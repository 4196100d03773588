import type { Alongside, ProcessAnswer } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import { GroupReader } from './GroupReader.ts';
import type { GroupEvent } from './StagedMessages.ts';

/** Without events: those that wait. */
export function readEvents(
  groupId: string,
  events: readonly GroupEvent[],
  { groups, staged, suite }: EngineParts,
  alongside?: Alongside<ProcessAnswer[]>,
): Promise<ProcessAnswer[]> {
  return groups.change(
    groupId,
    (group) => new GroupReader(group, staged, suite).read(events),
    alongside,
  );
}

import type { Alongside, ProcessAnswer } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { GroupReader } from './GroupReader.ts';
import { followEarlyWelcome, openEarlyWelcomes } from './joinGroup.ts';
import type { GroupEvent } from './StagedMessages.ts';

/** Reads these events, or those that wait if there are none. */
export function readEvents(
  groupId: string,
  events: readonly GroupEvent[],
  parts: EngineParts,
  alongside?: Alongside<ProcessAnswer[]>,
): Promise<ProcessAnswer[]> {
  const { groups, staged, suite } = parts;
  const read = async (group: Group) => {
    await openEarlyWelcomes(group, parts);
    const answers = await new GroupReader(group, staged, suite).read(events);
    const entered = await followEarlyWelcome(group);
    return entered ? [...answers, entered] : answers;
  };
  return groups.change(groupId, read, alongside);
}

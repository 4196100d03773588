import type { Alongside, ProcessAnswer } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { GroupReader } from './GroupReader.ts';
import { followEarlyWelcome, openEarlyWelcomes } from './joinGroup.ts';
import type { GroupEvent } from './StagedMessages.ts';

/** Without events: those that wait. */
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

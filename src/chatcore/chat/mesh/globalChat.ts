import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { CircleConfig } from '../../circle/CircleConfig.ts';
import { type GroupDBISAR, newGroup } from '../privateGroups/GroupDBISAR.ts';

/** The chat of everybody nearby: its id, and its name. */
export const GLOBAL = 'Global';

/**
 * The chat of everybody nearby. It is no group, but has a name and a picture like one, which nobody can change. Whether it
 * is muted stands in the settings of the circle.
 */
export function globalChatOf({ current }: CircleConfig): ValueNotifier<GroupDBISAR> {
  const describe = () =>
    newGroup({ privateGroupId: GLOBAL, name: GLOBAL, mute: current.value.isGlobalMuted === true });
  const chat = new ValueNotifier(describe());
  current.subscribe(() => {
    chat.value = describe();
  });
  return chat;
}

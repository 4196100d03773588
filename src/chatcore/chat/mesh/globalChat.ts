import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { newGroup } from '../privateGroups/GroupDBISAR.ts';

/** The chat of everybody nearby: its id, and its name. */
export const GLOBAL = 'Global';

/** The chat of everybody nearby. It is no group, but has a name and a picture like one, which nobody can change. */
export const globalChat = new ValueNotifier(newGroup({ privateGroupId: GLOBAL, name: GLOBAL }));

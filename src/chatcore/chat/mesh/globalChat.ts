import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { newGroup } from '../privateGroups/GroupDBISAR.ts';

/** The chat of everybody nearby: its id, and its name. */
export const GLOBAL = 'Global';

/** It is no group, but has a name and a picture like one. Nobody can change them. */
export const globalChat = new ValueNotifier(newGroup({ privateGroupId: GLOBAL, name: GLOBAL }));

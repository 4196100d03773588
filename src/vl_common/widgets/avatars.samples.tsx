import { newUser } from '../../chatcore/account/UserDBISAR.ts';
import { newGroup } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { Adapt } from '../utils/Adapt.ts';
import { SmartGroupAvatar } from './SmartGroupAvatar.tsx';
import { VLUserAvatar } from './VLUserAvatar.tsx';

const SIZE = Adapt.px(40);
const NAMES = [
  'Ada Lind',
  'Noor',
  'Tomás Rey',
  'Yuki Mori',
  '李雷',
  'Élodie Roux',
  'Priya Shah',
  'Jonas Berg',
  '🎉',
];
const users = NAMES.map((name, i) => ({ ...newUser(String(i).padStart(64, '0')), name }));

const hike$ = new ValueNotifier(newGroup({ privateGroupId: 'b', name: 'Weekend hike' }));
const known = new Map(users.map((user) => [user.pubKey, new ValueNotifier(user)]));
const hikers = (count: number) => ({
  account: { getUserNotifier: (key: string) => known.get(key) ?? new ValueNotifier(newUser(key)) },
  groups: {
    getPrivateGroupNotifier: () => hike$,
    getAllGroupMembers: async () => users.slice(0, count),
  },
});
const GROUPS = [0, 1, 2, 3, 4, 5, 9].map(hikers);

export function Samples() {
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', gap: 12 }}>
      {users.map((user) => (
        <VLUserAvatar key={user.pubKey} size={SIZE} user={user} />
      ))}
      <VLUserAvatar size={SIZE} />
      <VLUserAvatar size={SIZE} isCircular={false} />
      {GROUPS.map((core, i) => (
        <SmartGroupAvatar key={NAMES[i]} size={SIZE} groupId="b" core={core} />
      ))}
    </div>
  );
}

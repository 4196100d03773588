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
  'हिना खान',
  '🎉',
];

export function Samples() {
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', gap: 12 }}>
      {NAMES.map((name) => (
        <VLUserAvatar key={name} size={SIZE} user={{ name, pubKey: name }} />
      ))}
      <VLUserAvatar size={SIZE} />
      <SmartGroupAvatar size={SIZE} group={{ groupId: '', name: '' }} />
      <SmartGroupAvatar size={Adapt.px(80)} group={{ groupId: 'b', name: 'Weekend hike' }} />
    </div>
  );
}

import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';

interface SmartGroupAvatarProps {
  size: string;
  group: { groupId: string; name: string };
}

export function SmartGroupAvatar({ size, group }: SmartGroupAvatarProps) {
  return (
    <BaseAvatarWidget
      size={size}
      name={group.name}
      id={group.groupId}
      defaultImage="icon_group_default"
    />
  );
}

import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';

interface VLUserAvatarProps {
  size: string;
  /** Without one it shows somebody nobody knows. */
  user?: { pubKey: string; name: string };
  isCircular?: boolean;
  onTap?: () => void;
}

export function VLUserAvatar({ user, ...avatar }: VLUserAvatarProps) {
  return (
    <BaseAvatarWidget
      {...avatar}
      name={user?.name}
      id={user?.pubKey}
      defaultImage="icon_user_default"
    />
  );
}

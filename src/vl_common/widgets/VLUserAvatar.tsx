import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';
import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';

interface VLUserAvatarProps {
  size: string;
  /** Without one the avatar stands for somebody unknown. */
  user?: UserDBISAR;
  isCircular?: boolean;
  onTap?: () => void;
  isForFingers?: boolean;
}

export function VLUserAvatar({ user, ...avatar }: VLUserAvatarProps) {
  return (
    <BaseAvatarWidget
      {...avatar}
      name={user && getUserShowName(user)}
      id={user?.pubKey}
      picture={user?.picture}
      defaultImage="icon_user_default"
    />
  );
}

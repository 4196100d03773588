import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { getUserName, type UIUser } from '../models/UIUser.ts';

const NO_PROFILE = new ValueNotifier(undefined);

export function UserName({ user }: { user: UIUser }) {
  useNotifier<unknown>(user.profileRecord ?? NO_PROFILE);
  return (
    <KnText.bodySmall maxLines={1} dir="auto">
      {getUserName(user)}
    </KnText.bodySmall>
  );
}

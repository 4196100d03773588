import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { VLApp } from '../../vl_common/utils/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';

export function AuthorAvatar({ author, app }: { author: UIUser; app: VLApp }) {
  const user = useNotifier(author.profileRecord);
  const { ContactUserInfoPage } = app.modules.module('vl_chat') ?? {};
  const onTap = ContactUserInfoPage && (() => void ContactUserInfoPage({ pubkey: author.id }));
  return <VLUserAvatar size={Adapt.px(40)} user={user} onTap={onTap} />;
}

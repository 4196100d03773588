import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';

interface AuthorAvatarProps {
  author: UIUser;
  app: VLApp;
  /** Of the conversation with them, if this is it. */
  chatId?: string;
}

/** Leads to the person. */
export function AuthorAvatar({ author, app, chatId }: AuthorAvatarProps) {
  const user = useNotifier(author.profileRecord);
  const openPage = () =>
    app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey: author.id, chatId });
  const shown = author.isStranger ? { ...user, picture: '' } : user;
  return <VLUserAvatar size={Adapt.px(40)} user={shown} onTap={() => void openPage()} />;
}

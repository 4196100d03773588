import type { UIUser } from '../../vl_chat_ui/models/UIUser.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';

interface AuthorAvatarProps {
  author: UIUser;
  app: VLApp;
  /** The conversation in which this is, if it is a chat with the author alone. */
  chatId?: string;
  /** Whether the chat's title leads to the author, too. */
  isForFingers?: boolean;
}

/** An author's picture. A tap opens their page. */
export function AuthorAvatar({ author, app, chatId, isForFingers }: AuthorAvatarProps) {
  const user = useNotifier(author.profileRecord);
  const openPage = () =>
    app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey: author.id, chatId });
  const shown = author.isStranger ? { ...user, picture: '' } : user;
  return (
    <VLUserAvatar
      size={Adapt.px(40)}
      user={shown}
      onTap={() => void openPage()}
      isForFingers={isForFingers}
    />
  );
}

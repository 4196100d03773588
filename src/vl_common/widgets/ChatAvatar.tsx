import { GLOBAL } from '../../chatcore/chat/mesh/globalChat.ts';
import { KnIcon } from '../component/KnIcon.tsx';
import type { ChatEntity } from '../hub/chatKinds.ts';
import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';
import { SmartGroupAvatar } from './SmartGroupAvatar.tsx';
import { useNames } from './useNames.ts';
import { VLUserAvatar } from './VLUserAvatar.tsx';

interface ChatAvatarProps {
  size: string;
  entity: ChatEntity;
  isSelfChat: boolean;
}

/** A chat in a list. */
export function ChatAvatar({ size, entity, isSelfChat }: ChatAvatarProps) {
  const names = useNames();
  if (isSelfChat) return <KnIcon icon="icon_self_chat" size={size} />;
  if ('pubKey' in entity) return <VLUserAvatar size={size} user={entity} />;
  if ('privateGroupId' in entity) {
    const { privateGroupId } = entity;
    return privateGroupId === GLOBAL ? (
      <BaseAvatarWidget size={size} defaultImage="icon_group_default" />
    ) : (
      <SmartGroupAvatar size={size} groupId={privateGroupId} core={names} />
    );
  }
  const id = 'channelId' in entity ? entity.channelId : entity.groupId;
  const { name, picture } = entity;
  return <BaseAvatarWidget {...{ size, id, name, picture }} defaultImage="icon_group_default" />;
}

import { useEffect, useSyncExternalStore } from 'react';
import type { ChatHintParam } from '../../vl_chat_ui/chat/Chat.tsx';
import { useIsCurrentPage } from '../../vl_common/navigator/NavigatorView.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { type ReadOnlyReason, whyReadOnly } from './whyReadOnly.ts';

const texts: Record<ReadOnlyReason, string> = {
  always: 'vl_chat.read_only_hint',
  meshIsMissing: 'vl_chat.mesh_not_here',
  notMember: 'vl_chat_ui.not_in_group',
  notJoined: 'vl_chat_ui.group_join',
  isLeaving: 'vl_common.change_goes_later',
  hasNewerChat: 'vl_chat.newer_chat_hint',
  blocked: 'vl_chat.unmute_unblock_user',
};

/** Returns why the user can't write here at the moment, and what a tap does about it. */
export function useReadOnlyHint(chat: ChatGeneralHandler): ChatHintParam | undefined {
  const { author, core, session } = chat;
  const text = useText();
  useNotifier(core.circleConfig.current); // whether they have lost the circle
  useNotifier(author.profileRecord); // whom they have blocked, and which groups they have joined
  const reason = useSyncExternalStore(core.groups.lastChanged.subscribe, () =>
    whyReadOnly(session, core),
  );
  const groupId = session.groupId || session.chatId;
  const [, during] = useOneAtATime();
  const goOnInNewer = () => void during(() => chat.goOnInNewer(groupId));
  const isCurrent = useIsCurrentPage();
  const { loaded } = chat.dataController;
  const isEmpty = useSyncExternalStore(loaded.subscribe, () => chat.dataController.isEmpty);
  // Two people who begin a chat at once have two. Whoever stands in the empty one finds nothing there to stay for.
  useEffect(() => {
    if (reason === 'hasNewerChat' && isCurrent && isEmpty) goOnInNewer();
  }, [reason, isCurrent, isEmpty]);
  if (!reason) return undefined;
  const taps: Partial<Record<ReadOnlyReason, () => void>> = {
    notJoined: () => void chat.joinGroup(groupId),
    hasNewerChat: goOnInNewer,
    blocked: () => void chat.unblockOtherUser(),
  };
  return { text: text(texts[reason]), onTap: taps[reason] };
}

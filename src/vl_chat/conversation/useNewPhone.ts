import { useEffect, useState } from 'react';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../../vl_common/utils/whenThereIsTime.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/**
 * Returns a line for a chat of two whose other one seems to have a new phone: they may never read what is written here.
 * It is gone once they write here. A tap begins the next chat.
 */
export function useNewPhone(chat: ChatGeneralHandler, groupId: string) {
  const text = useText();
  const [, during] = useOneAtATime();
  const { core, inputController, otherUser } = chat;
  const { account, circle, groups } = core;
  const group$ = groups.getPrivateGroupNotifier(groupId);
  const { heardTime } = useNotifier(group$);
  const [silentSince, setSilentSince] = useState<number>();
  useEffect(() => {
    if (!otherUser) return;
    const look = async () => {
      const group = group$.value;
      if (await groups.chatsOfTwo.hasNewPhone(group)) setSilentSince(group.heardTime);
    };
    const startLooking = () => void look().catch(console.error);
    const stopWaiting = whenThereIsTime(startLooking);
    // The chat may have been open for days when people begin to write.
    let typed = inputController.value;
    const stopFollowing = inputController.subscribe(() => {
      if (!typed && inputController.value) startLooking();
      typed = inputController.value;
    });
    // What people write may have the new phone answer. In a hosted circle, looking itself brings key packages.
    const { newest } = groups.keyPackages.store;
    const stopHearing = circle.isHosted ? () => {} : newest.subscribe(startLooking);
    return () => {
      stopWaiting();
      stopFollowing();
      stopHearing();
    };
  }, [circle, group$, groups, inputController, otherUser]);
  if (!otherUser || silentSince !== heardTime) return undefined;
  const userName = getUserShowName(account.getUserNotifier(otherUser).value);
  return {
    statusText: text('vl_chat.new_phone', { userName }),
    onStatusTap: () => void during(() => chat.startAnew()),
  };
}

import { useEffect, useState } from 'react';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../../vl_common/utils/whenThereIsTime.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/**
 * Returns a line for a group whose admin seems to have a new phone: they may never read what is written here. A tap leads
 * to them. It is gone once they write here.
 */
export function useAdminsNewPhone(chat: ChatGeneralHandler, groupId: string) {
  const text = useText();
  const { app, core, dataController, otherUser } = chat;
  const { account, groups } = core;
  const [admin, setAdmin] = useState<string>();
  useEffect(() => {
    if (otherUser) return;
    const look = async () => {
      const group = groups.getPrivateGroupNotifier(groupId).value;
      setAdmin(await groups.chatsOfTwo.findAdminOnNewPhone(group));
    };
    const startLooking = () => void look().catch(console.error);
    return admin ? dataController.loaded.subscribe(startLooking) : whenThereIsTime(startLooking);
  }, [admin, dataController, groups, groupId, otherUser]);
  if (!admin) return undefined;
  const userName = getUserShowName(account.getUserNotifier(admin).value);
  return {
    statusText: text('vl_chat.admins_new_phone', { userName }),
    onStatusTap: () => void app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey: admin }),
  };
}

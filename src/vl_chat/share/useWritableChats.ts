import { useEffect, useState } from 'react';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { whyReadOnly } from '../conversation/whyReadOnly.ts';

/** Returns the chats in which the user can write, the newest first, or nothing until they are read. */
export function useWritableChats(): readonly ChatSessionModelISAR[] | undefined {
  const { hub } = useApp().client;
  const core = useCore();
  const [chats, setChats] = useState<readonly ChatSessionModelISAR[]>();
  useEffect(() => {
    const load = async () => {
      const all = (await hub.sessions?.sessionList()) ?? [];
      const writable = all.filter((chat) => !whyReadOnly(chat, core));
      setChats(writable.sort((one, other) => other.createTime - one.createTime));
    };
    load().catch((error) => console.error('The chats cannot be read:', error));
  }, [hub, core]);
  return chats;
}

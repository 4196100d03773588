import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { whyReadOnly } from '../conversation/whyReadOnly.ts';

/** Returns the chats in which the user can write, the newest first. */
export async function findWritableChats({ client }: VLApp): Promise<ChatSessionModelISAR[]> {
  const { core } = client.login.state.value;
  if (!core) return [];
  const all = (await client.hub.sessions?.sessionList()) ?? [];
  const writable = all.filter((chat) => !whyReadOnly(chat, core));
  return writable.sort((one, other) => other.createTime - one.createTime);
}

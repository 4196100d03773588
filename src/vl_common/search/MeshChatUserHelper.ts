import { newUser, type UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';

/** Returns people nearby in the form of other users. They are stored once they write. */
export const MeshChatUserHelper = {
  getCurrentUsers({ mesh }: Pick<ChatCoreManager, 'mesh'>): UserDBISAR[] {
    const peers = mesh?.getPeers() ?? [];
    return peers.map(({ id, nickname }) => ({ ...newUser(id), name: nickname }));
  },
};

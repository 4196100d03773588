import type { VLClient } from '../VLApp.ts';

const PUBKEY = 'chats_are_elsewhere';

/**
 * Remembers that the user has come to this device with a key that they had before. Their chats are on another one, and
 * they should read that once.
 */
export const chatsElsewhere = {
  note({ cache, login }: VLClient): void {
    void cache.saveForeverData(PUBKEY, login.currentPubkey);
  },

  areNoted({ cache, login }: VLClient): boolean {
    return login.currentPubkey !== '' && cache.getForeverData(PUBKEY) === login.currentPubkey;
  },

  forget({ cache }: VLClient): void {
    void cache.saveForeverData(PUBKEY, undefined);
  },
};

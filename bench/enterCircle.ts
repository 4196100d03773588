import type { Client } from '../src/app/Client.ts';
import { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import type { CoreNeeds } from '../src/chatcore/CoreNeeds.ts';
import type { ContactsCallBacks } from '../src/chatcore/chat/contacts/Contacts.ts';
import type { Signer } from '../src/nostr/Signer.ts';

interface Differences {
  openSocket?: CoreNeeds['openSocket'];
  contacts?: Partial<ContactsCallBacks>;
}

/** A new one each time, with an empty database. */
export function enterCircle(
  { needs, callBacks }: Client,
  signer: Signer,
  { openSocket = needs.openSocket, contacts = {} }: Differences = {},
): Promise<ChatCoreManager> {
  return ChatCoreManager.initChatCoreWithConfig({
    needs: { ...needs, openSocket },
    callBacks: {
      ...callBacks,
      contacts: { ...callBacks.contacts, ...contacts },
      stay: { relayConnectCallBack() {}, tenantInfoCallBack() {}, circleLostCallBack() {} },
    },
    signer,
    circleId: crypto.randomUUID(),
    circleRelayUrl: 'wss://relay',
    databaseKey: 'a1'.repeat(32),
  });
}

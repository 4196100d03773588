import type { Client } from '../src/app/Client.ts';
import { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import type { ContactsCallBacks } from '../src/chatcore/chat/contacts/Contacts.ts';
import type { Signer } from '../src/nostr/Signer.ts';

/** With an empty database each time. */
export function enterCircle(
  { needs, callBacks }: Client,
  signer: Signer,
  circleRelayUrl: string,
  contacts: Partial<ContactsCallBacks> = {},
): Promise<ChatCoreManager> {
  return ChatCoreManager.initChatCoreWithConfig({
    needs,
    callBacks: {
      ...callBacks,
      contacts: { ...callBacks.contacts, ...contacts },
      stay: { relayConnectCallBack() {}, tenantInfoCallBack() {}, circleLostCallBack() {} },
    },
    signer,
    circleId: crypto.randomUUID(),
    circleRelayUrl,
    databaseKey: 'a1'.repeat(32),
  });
}

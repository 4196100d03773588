import type { CallingCallBacks } from './chat/calls/Calling.ts';
import type { ContactsCallBacks } from './chat/contacts/Contacts.ts';
import type { PublicChatCallBacks } from './chat/messages/fromPublicMessage.ts';
import type { MessagesCallBacks } from './chat/messages/Messages.ts';
import type { GroupsCallBacks } from './chat/privateGroups/GroupParts.ts';
import type { TenantCallBacks } from './circle/hosted/Tenant.ts';

/** What the core tells the app: one member for each service that has something to tell. */
export interface AppCallBacks {
  calls: CallingCallBacks;
  contacts: ContactsCallBacks;
  groups: GroupsCallBacks;
  messages: MessagesCallBacks;
  publicChats: PublicChatCallBacks;
}

/** What the core tells the login, which has entered the circle. */
export interface StayCallBacks extends TenantCallBacks {
  /** Whether the circle's relay answered the first time it was called. */
  relayConnectCallBack(isConnected: boolean): void;
}

export interface CoreCallBacks extends AppCallBacks {
  stay: StayCallBacks;
}

import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { isHidden } from '../../platform/whenHidden.ts';
import { Observers } from '../utils/Observers.ts';
import type { ChatSessionModelISAR } from './ChatSessionModelISAR.ts';
import type { NotificationSwitches } from './NotificationSwitches.ts';
import type { SessionKeeper } from './SessionKeeper.ts';
import type { VLChatObserver } from './VLChatObserver.ts';

/** A conversation whose page is open, whether people look at the app or not. */
export interface OpenChat {
  /** Whether the message has just been written here. What was missed leads to where people had stopped reading. */
  isNewHere(message: MessageDBISAR): boolean;
  /** People see what has come while they were away. */
  seenAgain(): void;
}

/** Where core and screens meet: all observers hear the same, in the same order. */
export class VLChatBinding {
  /** Whether the circle's relay can be reached. */
  readonly circleRelayStatus = new ValueNotifier<ConnectStatus>(ConnectStatus.connecting);
  /** Whether people have to wait for what they have missed. */
  readonly isLate = new ValueNotifier(false);
  /** What the list shows of a message. */
  sessionMessageTextBuilder:
    | ((message: MessageDBISAR) => Pick<ChatSessionModelISAR, 'content' | 'isWritten'>)
    | undefined;
  /** The list of chats. There is none while no circle is open. */
  sessions: SessionKeeper | undefined;
  /** What people choose about notices. Missing where no phone can be woken. */
  notifications: NotificationSwitches | undefined;
  private readonly observers = new Observers<VLChatObserver>();
  /** Their pages lie on top of each other: the user looks at the last one. */
  private readonly openChats: OpenChat[] = [];

  /** Returns the function that ends it. */
  addObserver(observer: VLChatObserver): () => void {
    return this.observers.add(observer);
  }

  /** Call it when a conversation comes onto the screen, and the returned function when it goes. */
  openChat(chat: OpenChat): () => void {
    this.openChats.push(chat);
    return () => {
      const index = this.openChats.indexOf(chat);
      if (index >= 0) this.openChats.splice(index, 1);
    };
  }

  /** Whether the user is looking at the conversation that the message belongs to. */
  isMessageInOpenChat(message: MessageDBISAR): boolean {
    return !isHidden() && (this.openChats.at(-1)?.isNewHere(message) ?? false);
  }

  /** Call it when people return to the app, and when all that they have missed is here. */
  lookAgain(): void {
    if (!isHidden()) this.openChats.at(-1)?.seenAgain();
  }

  readonly tell: Observers<VLChatObserver>['tell'] = (name, ...values) => {
    this.observers.tell(name, ...values);
  };
}

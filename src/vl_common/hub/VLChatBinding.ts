import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { Observers } from '../utils/Observers.ts';
import type { SessionKeeper } from './SessionKeeper.ts';
import type { VLChatObserver } from './VLChatObserver.ts';

/** Where core and screens meet: everybody hears the same in the same order. It knows nothing itself. */
export class VLChatBinding {
  /** Whether the circle's relay can be reached. */
  readonly circleRelayStatus = new ValueNotifier<ConnectStatus>(ConnectStatus.open);
  /** What the list shows of a message. */
  sessionMessageTextBuilder: ((message: MessageDBISAR) => string) | undefined;
  /** There is none while no circle is open. */
  sessions: SessionKeeper | undefined;
  private readonly observers = new Observers<VLChatObserver>();
  /** On top of each other: the user looks at the last one. */
  private readonly openChats: ((message: MessageDBISAR) => boolean)[] = [];

  /** Gives the function that ends it. */
  addObserver(observer: VLChatObserver): () => void {
    return this.observers.add(observer);
  }

  /** For a conversation that comes onto the screen. Gives the function for when it goes. */
  openChat(isInChat: (message: MessageDBISAR) => boolean): () => void {
    this.openChats.push(isInChat);
    return () => {
      const index = this.openChats.indexOf(isInChat);
      if (index >= 0) this.openChats.splice(index, 1);
    };
  }

  /** Whether the user is looking at the conversation that the message belongs to. */
  isMessageInOpenChat(message: MessageDBISAR): boolean {
    return this.openChats.at(-1)?.(message) ?? false;
  }

  readonly tell: Observers<VLChatObserver>['tell'] = (name, ...values) => {
    this.observers.tell(name, ...values);
  };
}

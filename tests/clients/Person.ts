import { Client } from '../../src/app/Client.ts';
import type { CoreCallBacks } from '../../src/chatcore/ChatCoreInitConfig.ts';
import { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { Operator } from '../../src/chatcore/common/config/Operator.ts';
import type { Signer } from '../../src/nostr/Signer.ts';
import { newSigner } from '../support/newSigner.ts';
import { newDevice } from './newDevice.ts';

const DATABASE_KEY = 'a1'.repeat(32);

/** Somebody signed in on a device of their own. */
export class Person {
  /** For spies. */
  readonly callBacks: Omit<CoreCallBacks, 'relayConnectCallBack'> = {
    contacts: {
      privateChatMessageCallBack() {},
      chatMessageUpdateCallBack() {},
      contactUpdatedCallBack() {},
      offlinePrivateMessageFinishCallBack() {},
    },
    groups: {
      myGroupsUpdatedCallBack() {},
      groupMessageCallBack() {},
      groupMessageUpdateCallBack() {},
      groupDeletedCallBack() {},
    },
    messages: { actionsCallBack() {}, deleteCallBack() {} },
  };
  private running: ChatCoreManager | undefined;

  private constructor(
    readonly client: Client,
    readonly signer: Signer,
  ) {}

  static async signUp(operator: Operator): Promise<Person> {
    return new Person(new Client(newDevice(), operator), await newSigner());
  }

  /** Of the circle that this person is in. */
  get core(): ChatCoreManager {
    if (!this.running) throw new Error('Not in a circle');
    return this.running;
  }

  /**
   * Answers whether the relay is connected. Circles are known by their relays: who comes back finds everything as it
   * was.
   */
  async enterCircle(circleRelayUrl: string): Promise<boolean> {
    await this.leaveCircle();
    let relayConnectCallBack = (_isConnected: boolean) => {};
    const isConnected = new Promise<boolean>((resolve) => {
      relayConnectCallBack = resolve;
    });
    this.running = await ChatCoreManager.initChatCoreWithConfig({
      needs: this.client.needs,
      callBacks: { ...this.callBacks, relayConnectCallBack },
      signer: this.signer,
      circleId: circleRelayUrl.replace(/\W+/g, '-'),
      circleRelayUrl,
      databaseKey: DATABASE_KEY,
    });
    return isConnected;
  }

  async leaveCircle(): Promise<void> {
    const { running } = this;
    this.running = undefined;
    await running?.circle.close();
  }
}

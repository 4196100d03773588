import { Account } from './account/Account.ts';
import type { ChatCoreInitConfig } from './ChatCoreInitConfig.ts';
import { OpenCircle } from './circle/OpenCircle.ts';

/** A service that has something to do before the first event arrives. */
interface Starting {
  init(): Promise<void>;
}

/**
 * The services of one circle. A new one is a field here and a line in the constructor, which hands it the circle and
 * the services it works with; if it has something to start, its name stands in `start` too.
 */
export class ChatCoreManager {
  readonly account: Account;

  /** Gives a core that runs, or leaves nothing open. */
  static async initChatCoreWithConfig(config: ChatCoreInitConfig): Promise<ChatCoreManager> {
    const circle = await OpenCircle.open(config);
    try {
      const core = new ChatCoreManager(circle);
      await core.start();
      return core;
    } catch (error) {
      await circle.close();
      throw error;
    }
  }

  private constructor(readonly circle: OpenCircle) {
    this.account = new Account(circle);
  }

  private async start(): Promise<void> {
    const { work } = this.circle;
    await this.circle.load();
    await work.track(this.account.init());
    const services: Starting[] = [];
    await Promise.all(services.map((service) => work.track(service.init())));
  }
}

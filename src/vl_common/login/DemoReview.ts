import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Demo } from '../../chatcore/common/config/Operator.ts';
import type { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';
import type { VLChatBinding } from '../hub/VLChatBinding.ts';
import { LoginType } from './account/AccountModel.ts';
import type { LoginManager } from './LoginManager.ts';
import type { LoginManagerObserver } from './LoginManagerObserver.ts';

/** Fills the demo account with a contact and a chat. For all other accounts nothing happens. */
export class DemoReview implements LoginManagerObserver {
  constructor(
    private readonly demo: Demo,
    private readonly login: LoginManager,
    private readonly hub: VLChatBinding,
    private readonly cache: VLCacheManager,
  ) {}

  onLoginSuccess(): void {
    if (!this.isDemo || this.login.state.value.account?.circles.length) return;
    this.login.joinCircle(this.demo.relayUrl).catch((error) => {
      console.error('The demo account is in no circle:', error);
    });
  }

  onCircleChange(): void {
    const { core } = this.login.state.value;
    if (core && this.isDemo) core.circle.work.start('Filling the demo circle', this.seed(core));
  }

  private get isDemo(): boolean {
    const { account } = this.login.state.value;
    const isKeyHere = account?.loginType === LoginType.nesc;
    return isKeyHere && account.pubkey === this.demo.accountKey.toLowerCase();
  }

  /** Once in each circle. */
  private async seed(core: ChatCoreManager): Promise<void> {
    const done = `demo_review_seed_done_${core.circle.id}`;
    if (this.cache.getForeverData(done, false)) return;
    // Loaded only when it is needed, since hardly anybody has this account.
    const { fillDemoCircle } = await import('./fillDemoCircle.ts');
    const session = await fillDemoCircle(core, this.demo);
    await this.cache.saveForeverData(done, true);
    this.hub.tell('didSessionUpdate', session);
  }
}

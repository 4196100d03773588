import type { AppCallBacks } from '../../chatcore/CoreCallBacks.ts';
import type { CoreNeeds } from '../../chatcore/CoreNeeds.ts';
import type { ThreadPoolManager } from '../../chatcore/common/thread/ThreadPoolManager.ts';
import type { SecureStore } from '../../platform/SecureStore.ts';
import type { SqlStore } from '../../platform/SqlStore.ts';
import type { LastChats } from '../hub/LastChats.ts';
import type { TorNetworkHelper } from '../network/TorNetworkHelper.ts';
import type { AccountPathManager } from './account/AccountPathManager.ts';
import type { DBKeyManager } from './account/DBKeyManager.ts';
import type { LastAccount } from './account/LastAccount.ts';
import type { SignerAppLogin } from './account/SignerAppLogin.ts';

/** What it takes to sign in and to enter circles. */
export interface LoginNeeds {
  readonly core: CoreNeeds;
  /** What the core calls in every circle. */
  readonly callBacks: AppCallBacks;
  readonly threads: ThreadPoolManager;
  readonly databases: Pick<SqlStore, 'open' | 'list'>;
  readonly keys: DBKeyManager;
  readonly lastAccount: LastAccount;
  readonly lastChats: LastChats;
  readonly paths: AccountPathManager;
  readonly secureStore: SecureStore;
  readonly signerApps: SignerAppLogin;
  readonly tor: TorNetworkHelper;
}

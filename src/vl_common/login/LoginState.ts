import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import type { RemoteSigner } from '../../chatcore/remoteSigner/RemoteSigner.ts';
import type { Signer } from '../../nostr/Signer.ts';
import type { AccountModel } from './account/AccountModel.ts';

/** Who is signed in, and in which circle. Never changed, only replaced. */
export interface LoginState {
  readonly account?: AccountModel;
  /** Signs with the account's key. It is the same from login to logout. */
  readonly signer?: Signer | RemoteSigner;
  readonly circle?: Circle;
  /** The services of this circle. There are none while the user goes from one circle to the next. */
  readonly core?: ChatCoreManager;
}

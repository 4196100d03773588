import type { CoreCallBacks } from '../../chatcore/ChatCoreInitConfig.ts';
import { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { CoreNeeds } from '../../chatcore/CoreNeeds.ts';
import { Circle, CircleType } from '../../chatcore/circle/Circle.ts';
import { generate64RandomHexChars } from '../../nostr/Keychain.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { KeySigner } from '../../nostr/signers/KeySigner.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { type AccountModel, LoginType, newAccount } from './AccountModel.ts';
import { LoginFailure, LoginFailureType } from './LoginFailure.ts';
import type { LoginManagerObserver } from './LoginManagerObserver.ts';
import type { LoginState } from './LoginState.ts';

/** Who is signed in, and in which circle. Whatever changes that happens one after the other. */
export class LoginManager {
  readonly state = new ValueNotifier<LoginState>({});
  /** Whoever holds the key of the account, from login to logout. */
  signer: Signer | undefined;
  private readonly observers = new Set<LoginManagerObserver>();
  private readonly databaseKey = generate64RandomHexChars();
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly needs: CoreNeeds,
    private readonly callBacks: Omit<CoreCallBacks, 'relayConnectCallBack'>,
  ) {}

  /** Empty when nobody is signed in. */
  get currentPubkey(): string {
    return this.state.value.account?.pubkey ?? '';
  }

  get currentCircle(): Circle | undefined {
    return this.state.value.circle;
  }

  get isLoginCircle(): boolean {
    return this.currentCircle !== undefined;
  }

  isMe(pubkey: string): boolean {
    return pubkey === this.currentPubkey;
  }

  addObserver(observer: LoginManagerObserver): void {
    this.observers.add(observer);
  }

  removeObserver(observer: LoginManagerObserver): void {
    this.observers.delete(observer);
  }

  /** Answers whether somebody is signed in now. If not, observers hear why. */
  loginWithPrivateKey(privateKey: string): Promise<boolean> {
    return this.inTurn(async () => {
      const pubkey = await this.needs.nostr.getPublicKey(privateKey).catch(() => '');
      if (!pubkey) {
        const message = 'Invalid private key format';
        this.tell('onLoginFailure', new LoginFailure(LoginFailureType.invalidKeyFormat, message));
        return false;
      }
      await this.leave();
      this.signer = new KeySigner({ private: privateKey, public: pubkey }, this.needs.nostr);
      this.state.value = { account: newAccount(pubkey, LoginType.nesc) };
      this.tell('onLoginSuccess');
      return true;
    });
  }

  logoutAccount(): Promise<void> {
    return this.inTurn(async () => {
      await this.leave();
      this.signer = undefined;
      this.state.value = {};
      this.tell('onLogout');
    });
  }

  /** Enters the circle of this relay, which is a new one or already the user's. Throws LoginFailure. */
  joinCircle(relayUrl: string, type: CircleType = CircleType.relay): Promise<void> {
    return this.inTurn(async () => {
      const { circles } = this.account;
      const isThis = (circle: Circle) => circle.type === type && circle.relayUrl === relayUrl;
      const known = circles.find(isThis);
      const name = new URL(relayUrl).hostname;
      const circle = known ?? Circle.from({ name, relayUrl, type });
      await this.enterOrReturn(circle);
      if (!known) this.updateAccount({ circles: [...circles, circle] });
    });
  }

  /** One of the account's circles. When it cannot be entered, the user is back in the last one. Throws LoginFailure. */
  switchToCircle(circle: Circle): Promise<void> {
    return this.inTurn(() => this.enterOrReturn(circle));
  }

  logoutCircle(): Promise<void> {
    return this.inTurn(() => this.leave());
  }

  private get account(): AccountModel {
    const { account } = this.state.value;
    if (account) return account;
    throw new LoginFailure(LoginFailureType.errorEnvironment, 'No account logged in');
  }

  private updateAccount(changes: Partial<AccountModel>): void {
    this.state.value = { ...this.state.value, account: { ...this.account, ...changes } };
  }

  private async enterOrReturn(circle: Circle): Promise<void> {
    const last = this.currentCircle;
    await this.leave();
    if (await this.enter(circle)) return;
    if (last) await this.enter(last);
    throw new LoginFailure(LoginFailureType.circleDbFailed, 'Login circle failed', circle.id);
  }

  /** Answers whether the core runs. */
  private async enter(circle: Circle): Promise<boolean> {
    const { signer, needs, databaseKey } = this;
    if (!signer) return false;
    const relayConnectCallBack = (isConnected: boolean) =>
      this.tell('onCircleConnected', isConnected);
    try {
      const core = await ChatCoreManager.initChatCoreWithConfig({
        needs,
        callBacks: { ...this.callBacks, relayConnectCallBack },
        signer,
        circleId: circle.id,
        circleRelayUrl: circle.relayUrl,
        databaseKey,
      });
      this.state.value = { ...this.state.value, circle, core };
    } catch {
      this.tell('onCircleChange', false); // the core has logged why
      return false;
    }
    this.tell('onCircleChange', true);
    return true;
  }

  private async leave(): Promise<void> {
    const { core, ...state } = this.state.value;
    if (!core) return;
    this.state.value = state;
    await core.circle.close();
  }

  private tell<Name extends keyof LoginManagerObserver>(
    name: Name,
    ...values: Parameters<NonNullable<LoginManagerObserver[Name]>>
  ): void {
    for (const observer of [...this.observers]) {
      const callBack = observer[name] as ((...values: unknown[]) => void) | undefined;
      try {
        callBack?.apply(observer, values);
      } catch (error) {
        console.error(`An observer of ${name} failed:`, error);
      }
    }
  }

  /** Public operations wait for each other; what they call in here does not queue again. */
  private inTurn<Result>(run: () => Promise<Result>): Promise<Result> {
    const turn = this.lastTurn.then(run, run);
    this.lastTurn = turn;
    return turn;
  }
}

import type { StayCallBacks } from '../../chatcore/CoreCallBacks.ts';
import { type Circle, CircleType } from '../../chatcore/circle/Circle.ts';
import { oneAfterTheOther } from '../../platform/threads/oneAfterTheOther.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { Observers } from '../utils/Observers.ts';
import { AccountLogin } from './account/AccountLogin.ts';
import { LoginType } from './account/AccountModel.ts';
import { CurrentLogin } from './CurrentLogin.ts';
import { CircleLogin } from './circle/CircleLogin.ts';
import { CircleRemoval } from './circle/CircleRemoval.ts';
import { CircleService } from './circle/CircleService.ts';
import type { LoginManagerObserver } from './LoginManagerObserver.ts';
import type { LoginNeeds } from './LoginNeeds.ts';
import type { LoginState } from './LoginState.ts';

/**
 * Signs people in and out, and takes them into circles. Changes happen one after the other: each method waits for its
 * turn, and what it calls in other classes belongs to the same turn.
 */
export class LoginManager {
  private readonly current = new CurrentLogin();
  private readonly observers = new Observers<LoginManagerObserver>();
  private readonly accounts: AccountLogin;
  private readonly circles: CircleLogin;
  private readonly circleRemoval: CircleRemoval;
  private readonly circleService: CircleService;
  private readonly inTurn = oneAfterTheOther();
  private lastLogin = new AbortController();

  constructor(private readonly needs: LoginNeeds) {
    const { current, observers } = this;
    const stayCallBacks = (circle: Circle) => this.stayCallBacks(circle);
    this.circles = new CircleLogin(needs, current, observers, stayCallBacks);
    this.circleService = new CircleService(needs.core, current);
    this.circleRemoval = new CircleRemoval(needs, current, this.circles);
    this.accounts = new AccountLogin(needs, current, observers, this.circles);
  }

  get state(): ValueNotifier<LoginState> {
    return this.current.state;
  }

  /** Where a remote signer wants people to approve something, as long as it waits for that. */
  get signerPage(): ValueNotifier<string | undefined> {
    return this.accounts.signers.signerPage;
  }

  /** Empty when nobody is signed in. */
  get currentPubkey(): string {
    return this.state.value.account?.pubkey ?? '';
  }

  get currentCircle(): Circle | undefined {
    return this.state.value.circle;
  }

  /** Whether `autoLogin` has somebody to sign in. Until `recallAccount` has ended it may be wrong. */
  get remembersAccount(): boolean {
    return this.needs.lastAccount.likelyPubkey !== '';
  }

  async recallAccount(): Promise<void> {
    await this.needs.lastAccount.read();
  }

  get isLoginCircle(): boolean {
    return this.currentCircle !== undefined;
  }

  isMe(pubkey: string): boolean {
    return pubkey === this.currentPubkey;
  }

  /** Returns the function that removes the observer. */
  addObserver(observer: LoginManagerObserver): () => void {
    return this.observers.add(observer);
  }

  /** Starts early what every login needs, so that the login takes less time. */
  getReady(): void {
    const { databases, lastAccount, lastChats, threads } = this.needs;
    lastChats.recall(lastAccount.read()).catch(console.error);
    databases.list().catch(() => {}); // the login says what is wrong
    threads.initialize();
  }

  /** `privateKey` is in hexadecimal. Logins return whether somebody is signed in now; observers are told why not. */
  loginWithPrivateKey(privateKey: string): Promise<boolean> {
    return this.logIn((signal) => this.accounts.loginWithPrivateKey(privateKey, signal));
  }

  /** `uri` is the address that a remote signer shows: "bunker://…". */
  loginWithNostrConnect(uri: string): Promise<boolean> {
    return this.logIn((signal) => this.accounts.loginWithNostrConnect(uri, signal));
  }

  /** Logs in with an app on this phone. `signerKey` is the app's key in the operator's `signerApps`. */
  loginWithSigner(signerKey: string): Promise<boolean> {
    return this.logIn((signal) => this.accounts.loginWithSigner(signerKey, signal));
  }

  /**
   * Signs in the account that was signed in when the app ended, in the same circle. Its data is opened at once, but
   * `state` changes only after `isReady`.
   */
  autoLogin(isReady: Promise<unknown> = Promise.resolve()): Promise<boolean> {
    return this.inTurn(() => this.accounts.autoLogin(isReady));
  }

  /** Whether the user's key was in an app that is no longer on this phone. */
  async hasLostSigner(): Promise<boolean> {
    const { account } = this.state.value;
    const isInApp = account?.loginType === LoginType.androidSigner;
    return isInApp && this.needs.signerApps.isLost(account.pubkey);
  }

  logoutAccount(): Promise<void> {
    return this.inTurn(() => this.accounts.logoutAccount());
  }

  /** Logs out, and deletes everything of the account on this device. Returns whether nothing is left. */
  deleteAccount(): Promise<boolean> {
    return this.inTurn(() => this.accounts.deleteAccount());
  }

  /** Enters the circle of this relay, which is a new one or one of the account's. Throws LoginFailure. */
  async joinCircle(relayUrl: string, type: CircleType = CircleType.relay): Promise<void> {
    const isNew = await this.inTurn(() => this.circles.join(relayUrl, type));
    if (!isNew || type === CircleType.meshchat) return;
    this.fetchRemoteCircleInfoAndUpdateLocal().catch((error) => {
      console.error('The circles keep their names:', error);
    });
  }

  /** Enters another circle of the account. If that fails, the user is back in the last one. Throws LoginFailure. */
  switchToCircle({ id }: Circle): Promise<void> {
    return this.inTurn(() => this.circles.switchTo(id));
  }

  /** Leaves the circle without entering another one. For other modules: nobody here calls it yet. */
  logoutCircle(): Promise<void> {
    return this.inTurn(() => this.circles.leave());
  }

  /**
   * Deletes a circle with all of its chats. A hosted circle of the user's own ends for all members: if its service has
   * not ended it, this fails and deletes nothing. Returns whether the circle is gone.
   */
  deleteCircle(circleId: string): Promise<boolean> {
    return this.inTurn(() => this.circleRemoval.deleteCircle(circleId));
  }

  /** Deletes a circle with its chats on this device only, also the user's own. Returns whether it is gone. */
  removeCircleFromDevice(circleId: string): Promise<boolean> {
    return this.inTurn(() => this.circleRemoval.removeFromDevice(circleId));
  }

  /** Renames a circle, and a hosted one for all members. Fails when the name is empty, or another circle has it. */
  updateCircleName(circleId: string, name: string): Promise<void> {
    return this.inTurn(() => this.circleService.updateCircleName(circleId, name));
  }

  updateInvitationCode(circleId: string, invitationCode: string): Promise<void> {
    return this.inTurn(() => this.circleService.updateInvitationCode(circleId, invitationCode));
  }

  /** Ends a login for which people do not wait any more. Whoever is signed in already stays so. */
  giveUpLogin(): void {
    this.lastLogin.abort();
  }

  private stayCallBacks(circle: Circle): StayCallBacks {
    const { circleService, observers } = this;
    return {
      relayConnectCallBack: (isConnected) => observers.tell('onCircleConnected', isConnected),
      tenantInfoCallBack: ({ name }) => {
        this.whileIn(circle, async () => {
          // The service answers members only: whoever was removed is back.
          const config = this.state.value.core?.circleConfig;
          if (config?.current.value.isKeptAfterLoss) config.saveConfig({ isKeptAfterLoss: false });
          await circleService.takeRemoteName(circle.relayUrl, name);
        });
      },
      circleLostCallBack: (reason) => {
        this.whileIn(circle, async (lost) => observers.tell('onCircleLost', lost, reason));
      },
    };
  }

  /** Runs `change` with the circle as it is now, unless the user has left it meanwhile. */
  private whileIn({ id }: Circle, change: (circle: Circle) => Promise<void>): void {
    const changing = this.inTurn(async () => {
      if (this.currentCircle?.id === id) await change(this.currentCircle);
    });
    changing.catch(console.error);
  }

  private async fetchRemoteCircleInfoAndUpdateLocal(): Promise<void> {
    const { signer } = this.state.value;
    const addresses = await this.circleService.fetchRemoteCircleInfo();
    await this.inTurn(async () => {
      if (this.state.value.signer !== signer) return;
      for (const { relayUrl, tenantName } of addresses) {
        await this.circleService.takeRemoteName(relayUrl, tenantName);
      }
    });
  }

  /** Gives up the login before this one: a signer may take minutes to answer, and people try another way. */
  private logIn(login: (signal: AbortSignal) => Promise<boolean>): Promise<boolean> {
    this.lastLogin.abort();
    this.lastLogin = new AbortController();
    const { signal } = this.lastLogin;
    return this.inTurn(() => login(signal));
  }
}

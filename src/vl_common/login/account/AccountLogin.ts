import type { DBISAR } from '../../../chatcore/common/database/DBISAR.ts';
import { Nip42 } from '../../../nostr/codecs/Nip42.ts';
import { generate64RandomHexChars } from '../../../nostr/Keychain.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { Failure } from '../../../platform/Failure.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import type { Observers } from '../../utils/Observers.ts';
import type { CurrentLogin } from '../CurrentLogin.ts';
import type { CircleLogin } from '../circle/CircleLogin.ts';
import { LoginFailure, LoginFailureType } from '../LoginFailure.ts';
import type { LoginManagerObserver } from '../LoginManagerObserver.ts';
import type { LoginNeeds } from '../LoginNeeds.ts';
import { AccountHelper } from './AccountHelper.ts';
import { AccountHelperEx } from './AccountHelperEx.ts';
import { type AccountModel, LoginType, newAccount } from './AccountModel.ts';
import { AccountSigners } from './AccountSigners.ts';
import { generateStrongPassword } from './generateStrongPassword.ts';
import { initAccountDatabase } from './initAccountDatabase.ts';

/** The entry with the key of a deleted account. It stays until nothing is left of the account's data. */
const DELETED_PUBKEY = 'login_manager_deleted_pubkey';

/** In milliseconds. A logout waits no longer for the push relay. */
const LONGEST_GOODBYE = 2000;

/** What an account has after a logout, so that nothing on the device can sign for it. */
const NO_ACCESS = {
  encryptedPrivKey: '',
  defaultPassword: '',
  nostrConnectUri: '',
  nostrConnectClientPrivkey: undefined,
};

/** What a login changes in an account that is stored already. */
type Access = Partial<AccountModel> & Pick<AccountModel, 'loginType'>;

/** Signs accounts in and out. Each login returns whether it has succeeded; observers are told why not. */
export class AccountLogin {
  readonly signers: AccountSigners;

  constructor(
    private readonly needs: LoginNeeds,
    private readonly current: CurrentLogin,
    private readonly observers: Observers<LoginManagerObserver>,
    private readonly circles: CircleLogin,
  ) {
    this.signers = new AccountSigners(needs);
  }

  loginWithPrivateKey(text: string, signal: AbortSignal): Promise<boolean> {
    const login = async () => {
      const { encryptPrivateKey } = this.needs.threads.runAlgorithmTask;
      const privateKey = text.toLowerCase();
      const signer = await this.signers.withKey(privateKey);
      const defaultPassword = generateStrongPassword();
      const encryptedPrivKey = await encryptPrivateKey(privateKey, defaultPassword);
      const loginType = LoginType.nesc;
      const access = { loginType, privateKey, encryptedPrivKey, defaultPassword };
      return this.signIn(signer, access, signal);
    };
    return this.attempt('Login failed', login, signal);
  }

  /** `uri` is the address that a remote signer shows. */
  loginWithNostrConnect(uri: string, signal: AbortSignal): Promise<boolean> {
    const login = async () => {
      const clientPrivateKey = generate64RandomHexChars();
      const finding = this.signers.elsewhere({ uri, clientPrivateKey }, { signal });
      const signer = await unlessGivenUp(signal, finding);
      const access = {
        loginType: LoginType.remoteSigner,
        nostrConnectUri: uri,
        nostrConnectClientPrivkey: clientPrivateKey,
      };
      return this.signIn(signer, access, signal);
    };
    return this.attempt('NostrConnect login failed', login, signal);
  }

  loginWithSigner(signerKey: string, signal: AbortSignal): Promise<boolean> {
    const login = async () => {
      const { signerApps } = this.needs;
      const signer = await unlessGivenUp(signal, signerApps.login(signerKey));
      await signerApps.remember(signer.publicKey, signerKey);
      return this.signIn(signer, { loginType: LoginType.androidSigner }, signal);
    };
    return this.attempt('Signer login failed', login, signal);
  }

  /**
   * Signs in the account that was signed in when the app ended. If there was none, observers are not told. `isReady`
   * resolves when the screens can show the account.
   */
  async autoLogin(isReady: Promise<unknown>): Promise<boolean> {
    const { keys, lastAccount } = this.needs;
    const [hasDeleted, last] = await Promise.all([
      this.finishDeletion(),
      lastAccount.read(),
      lastAccount.likelyPubkey && keys.getKey().catch(() => {}), // the login says what is wrong
    ]);
    const pubkey = hasDeleted ? await lastAccount.read() : last;
    if (!pubkey) return false;
    return this.attempt('Auto login failed', async () => {
      let unlocking = Promise.resolve('');
      const isSignedIn = await this.begin(pubkey, async (database) => {
        const account = await AccountHelper.load(database);
        if (!account) return this.sayThatItIsGone();
        if (hasLeft(account)) {
          await lastAccount.forget();
          return false;
        }
        unlocking = this.unlock(account);
        unlocking.catch(() => {}); // thrown below: the circle opens meanwhile
        const signer = await this.signers.of(account, unlocking);
        await isReady;
        this.current.begin(account, signer, database);
        return true;
      });
      if (!isSignedIn) return false;
      try {
        const privateKey = await unlocking;
        this.current.publish({ account: { ...this.current.account, privateKey } });
      } catch (error) {
        await this.signOut();
        throw error;
      }
      return true;
    });
  }

  /** Fails when the key cannot be deleted: then the user is still logged in. */
  async logoutAccount(): Promise<void> {
    const { account } = this.current.state.value;
    // The key is deleted first: if the app ends right after that, the next start does the rest.
    if (account && hasAccess(account)) await this.current.updateAccount(NO_ACCESS);
    await this.leave();
  }

  private async leave(): Promise<void> {
    const { lastAccount, paths, signerApps } = this.needs;
    const { account } = this.current.state.value;
    await lastAccount.forget();
    if (account) await signerApps.remember(account.pubkey, undefined);
    await inTime(this.endPush(), LONGEST_GOODBYE);
    await this.signOut();
    if (account) await paths.deleteProfile(account.pubkey).catch(console.error);
    paths.clearAllTempFolders().catch(console.error);
    this.observers.tell('onLogout');
  }

  /** Has the push relay forget this device, so that it is not woken after the logout. */
  private async endPush(): Promise<void> {
    const notifications = this.current.state.value.core?.notifications;
    if (notifications?.isRegistrationWanted)
      await notifications.removeNotification().catch(console.error);
  }

  /** Deletes everything of the account on this device. Returns whether nothing is left. */
  async deleteAccount(): Promise<boolean> {
    const { account } = this.current.state.value;
    if (!account) return false;
    const { pubkey } = account;
    // A full device cannot store this. If the app ends during the deletion there, the next start does not finish it.
    await this.needs.secureStore.set(DELETED_PUBKEY, pubkey).catch(console.error);
    await this.logoutAccount().catch(() => this.leave()); // `deleteData` deletes the key, too
    return this.deleteData(pubkey);
  }

  /** Finishes a deletion during which the app has ended. Returns whether there was one. */
  private async finishDeletion(): Promise<boolean> {
    const { lastAccount, secureStore } = this.needs;
    const pubkey = await secureStore.get(DELETED_PUBKEY).catch(console.error);
    if (!pubkey) return false;
    if (pubkey === (await lastAccount.read())) await lastAccount.forget();
    await this.deleteData(pubkey);
    return true;
  }

  private async deleteData(pubkey: string): Promise<boolean> {
    const { paths, secureStore } = this.needs;
    const isGone = await paths.deleteAccountFolder(pubkey);
    if (isGone) await secureStore.remove(DELETED_PUBKEY);
    return isGone;
  }

  /** Runs a login and tells observers how it has ended, unless people have given it up. */
  private async attempt(
    complaint: string,
    login: () => Promise<boolean>,
    signal?: AbortSignal,
  ): Promise<boolean> {
    try {
      const isSignedIn = await login();
      if (isSignedIn) this.observers.tell('onLoginSuccess');
      return isSignedIn;
    } catch (error) {
      if (signal?.aborted) return false;
      this.observers.tell(
        'onLoginFailure',
        LoginFailure.from(error, complaint, LoginFailureType.errorEnvironment),
      );
      return false;
    }
  }

  /** Resolves once everything is stored that the next start needs: a new key exists nowhere else. */
  private async signIn(signer: Signer, access: Access, signal: AbortSignal): Promise<boolean> {
    try {
      await this.signOut();
      await this.needs.keys.forgetLost();
      return await this.begin(signer.publicKey, async (database) => {
        const stored = await AccountHelper.load(database);
        if (stored) await unlessGivenUp(signal, this.proveKey(signer));
        signal.throwIfAborted();
        const known = stored ?? newAccount(signer.publicKey, access.loginType);
        const account = { ...known, ...access, lastLoginAt: Date.now() };
        await AccountHelper.save(database, account);
        await this.remember(account.pubkey);
        this.current.begin(account, signer, database);
        return true;
      });
    } catch (error) {
      await signer.close?.();
      throw error;
    }
  }

  /**
   * Fails unless the signer has the key that it has named. It may be anybody's program, and the chats of the key's owner
   * are still on this device after their logout.
   */
  private async proveKey(signer: Signer): Promise<Signer> {
    const { webOrigin } = this.needs.core.operator;
    await Nip42.encode({ challenge: generate64RandomHexChars(), relay: webOrigin }, signer);
    return signer;
  }

  /** Opens the account's database, which stays open if `begin` has signed somebody in. */
  private async begin(
    pubkey: string,
    begin: (database: DBISAR) => Promise<boolean>,
  ): Promise<boolean> {
    const { databases, keys } = this.needs;
    const database = await initAccountDatabase(databases, keys, pubkey).catch((cause) => {
      const message = 'Failed to initialize account database';
      throw new LoginFailure(LoginFailureType.accountDbFailed, message, { cause });
    });
    let isSignedIn = false;
    try {
      isSignedIn = await begin(database);
    } finally {
      if (!isSignedIn) await database.closeDatabase();
    }
    if (isSignedIn) await this.circles.enterLast();
    return isSignedIn;
  }

  private async signOut(): Promise<void> {
    const { signer } = this.current.state.value;
    if (!signer) return;
    await this.circles.leave();
    await this.current.end().catch(console.error);
    await signer.close?.();
  }

  /** Reports once that the account is gone: browsers delete the databases of pages that were not opened for long. */
  private async sayThatItIsGone(): Promise<never> {
    await this.needs.lastAccount.forget();
    const cause = new Failure('LostAccountError', 'The account is no longer on this device');
    throw new LoginFailure(LoginFailureType.accountDbFailed, cause.message, { cause });
  }

  private async remember(pubkey: string): Promise<void> {
    const { lastAccount, secureStore } = this.needs;
    // If the account was being deleted, it keeps what is left.
    if ((await secureStore.get(DELETED_PUBKEY)) === pubkey)
      await secureStore.remove(DELETED_PUBKEY);
    await lastAccount.save(pubkey);
  }

  /** Returns the private key, which stays in memory until logout. Empty when a signer holds it. */
  private async unlock(account: AccountModel): Promise<string> {
    if (account.loginType !== LoginType.nesc) return '';
    return AccountHelperEx.getPrivateKey(account, this.needs.threads);
  }
}

/** Whether the app ended during a logout. Accounts with a signer app never have a key here, so it is false for them. */
function hasLeft(account: AccountModel): boolean {
  return account.loginType !== LoginType.androidSigner && !hasAccess(account);
}

/** Whether there is something on this device to sign with. */
function hasAccess({ encryptedPrivKey, defaultPassword, nostrConnectUri }: AccountModel): boolean {
  return Boolean(encryptedPrivKey || defaultPassword || nostrConnectUri);
}

/** Waits for a signer until the login is given up. If the signer answers later, its connection is closed. */
async function unlessGivenUp<Found extends Signer>(
  signal: AbortSignal,
  finding: Promise<Found>,
): Promise<Found> {
  const givenUp = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  try {
    signal.throwIfAborted();
    return await Promise.race([finding, givenUp]);
  } catch (error) {
    finding.then((late) => late.close?.()).catch(() => {});
    throw error;
  }
}

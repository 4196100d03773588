import { plainName } from '../chatcore/common/plainName.ts';
import { generate64RandomHexChars } from '../nostr/Keychain.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** Makes an account for somebody new. */
export class OnboardingController {
  readonly firstName = new ValueNotifier('');
  readonly lastName = new ValueNotifier('');
  readonly avatar = new ValueNotifier<File | undefined>(undefined);
  /** The new account's key. It stays the same for each attempt. */
  private readonly privateKey = generate64RandomHexChars();
  private publicKey = '';

  constructor(private readonly app: Pick<VLApp, 'client' | 'localized'>) {}

  /** Without a last name it is the first one alone. */
  get fullName(): string {
    const [firstName, lastName] = [this.firstName, this.lastName].map(({ value }) =>
      setApart(plainName(value)),
    );
    return plainName(this.join(firstName, lastName).replace(/ +/g, ' '));
  }

  /** As in Chinese or Hungarian. */
  get beginsWithLastName(): boolean {
    return this.join('first', 'last').endsWith('first');
  }

  get hasValidProfile(): boolean {
    return plainName(this.firstName.value) !== '';
  }

  /** Makes the account, or only changes its name and photo when people come back to this step. */
  async invokeLoginAction(): Promise<void> {
    const { login, ownProfile } = this.app.client;
    // Somebody else may be signed in: a signer may have answered to a login that people have left.
    if (!this.publicKey || login.currentPubkey !== this.publicKey) {
      const signIn = () => login.loginWithPrivateKey(this.privateKey);
      const isSignedIn = await attemptLogin(login, signIn);
      if (!isSignedIn) throw new Error('Failed to create account');
      this.publicKey = login.currentPubkey;
    }
    const profile = { name: this.fullName, picture: this.avatar.value, link: '', time: 0 };
    await ownProfile.keep(this.publicKey, profile);
  }

  private join(firstName = '', lastName = ''): string {
    return this.app.localized.text('vl_login.full_name', { firstName, lastName });
  }
}

/** Puts blanks around a name in Latin letters. Chinese and Korean names are joined without one. */
function setApart(name: string): string {
  return /^\p{Script=Latin}/u.test(name) ? ` ${name} ` : name;
}

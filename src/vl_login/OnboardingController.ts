import { plainName } from '../chatcore/common/plainName.ts';
import { generate64RandomHexChars } from '../nostr/Keychain.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** Somebody new, until they have an account. */
export class OnboardingController {
  readonly firstName = new ValueNotifier('');
  readonly lastName = new ValueNotifier('');
  readonly avatar = new ValueNotifier<File | undefined>(undefined);
  /** Stays the same for each attempt. */
  private readonly privateKey = generate64RandomHexChars();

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

  /** Whoever comes back to this step has an account already, and may have changed their mind about the name. */
  async invokeLoginAction(): Promise<void> {
    const { login, ownProfile } = this.app.client;
    if (!login.state.value.account) {
      const signIn = () => login.loginWithPrivateKey(this.privateKey);
      const isSignedIn = await attemptLogin(login, signIn);
      if (!isSignedIn) throw new Error('Failed to create account');
    }
    const profile = { name: this.fullName, picture: this.avatar.value, link: '', time: 0 };
    await ownProfile.keep(login.currentPubkey, profile);
  }

  private join(firstName = '', lastName = ''): string {
    return this.app.localized.text('vl_login.full_name', { firstName, lastName });
  }
}

/** Chinese and Korean names stand without a blank between them, but not in Latin letters. */
function setApart(name: string): string {
  return /^\p{Script=Latin}/u.test(name) ? ` ${name} ` : name;
}

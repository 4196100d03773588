import { generate64RandomHexChars } from '../nostr/Keychain.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { LoginManager } from '../vl_common/login/LoginManager.ts';

/** Somebody new, until they have an account. */
export class OnboardingController {
  readonly firstName = new ValueNotifier('');
  readonly lastName = new ValueNotifier('');
  /** Stays the same for each attempt. */
  private readonly privateKey = generate64RandomHexChars();

  constructor(private readonly login: LoginManager) {}

  get fullName(): string {
    return `${this.firstName.value.trim()} ${this.lastName.value.trim()}`.trim();
  }

  get hasValidProfile(): boolean {
    return this.firstName.value.trim() !== '';
  }

  /** Somebody who comes back to this step has an account already. */
  async invokeLoginAction(): Promise<void> {
    if (this.login.state.value.account) return;
    const isSignedIn = await this.login.loginWithPrivateKey(this.privateKey);
    if (!isSignedIn) throw new Error('Failed to create account');
  }
}

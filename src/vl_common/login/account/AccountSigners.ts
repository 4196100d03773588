import type {
  LoginOptions,
  RemoteAccess,
  RemoteSigner,
} from '../../../chatcore/remoteSigner/RemoteSigner.ts';
import { generate64RandomHexChars } from '../../../nostr/Keychain.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { KeySigner } from '../../../nostr/signers/KeySigner.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { LoginFailure, LoginFailureType } from '../LoginFailure.ts';
import type { LoginNeeds } from '../LoginNeeds.ts';
import { type AccountModel, LoginType } from './AccountModel.ts';

/** Makes the signer for an account: with a key here, in an app or elsewhere. */
export class AccountSigners {
  /** The web page on which a remote signer wants people to approve something, as long as it waits for that. */
  readonly signerPage = new ValueNotifier<string | undefined>(undefined);

  constructor(private readonly needs: Pick<LoginNeeds, 'core' | 'signerApps'>) {}

  /** Throws LoginFailure when this is no private key. */
  async withKey(privateKey: string): Promise<KeySigner> {
    const { nostr } = this.needs.core;
    const publicKey = await nostr.getPublicKey(privateKey).catch((error: Error) => {
      if (error.name === 'LostWorkerError') throw error;
      const message = 'Invalid private key format';
      throw new LoginFailure(LoginFailureType.invalidKeyFormat, message);
    });
    return new KeySigner({ private: privateKey, public: publicKey }, nostr);
  }

  /** Returns a remote signer. */
  async elsewhere(access: RemoteAccess, options: LoginOptions): Promise<RemoteSigner> {
    // Loaded only when it is needed, since most people have their key on this device.
    const { RemoteSigner } = await import('../../../chatcore/remoteSigner/RemoteSigner.ts');
    const needs = { ...this.needs.core, signerPage: this.signerPage };
    return RemoteSigner.loginWithNip46URI(access, needs, options);
  }

  /** `privateKey` is needed if the account has one. */
  async of(account: AccountModel, privateKey: Promise<string>): Promise<Signer> {
    const { pubkey, nostrConnectUri, nostrConnectClientPrivkey } = account;
    switch (account.loginType) {
      case LoginType.nesc:
        return new KeySigner({ private: privateKey, public: pubkey }, this.needs.core.nostr);
      case LoginType.androidSigner:
        return this.needs.signerApps.signerOf(pubkey);
      case LoginType.remoteSigner: {
        const clientPrivateKey = nostrConnectClientPrivkey ?? generate64RandomHexChars();
        const access = { uri: nostrConnectUri, clientPrivateKey };
        return this.elsewhere(access, { publicKey: pubkey });
      }
    }
  }
}

import { Nip19 } from '../../../nostr/codecs/identifiers/Nip19.ts';
import { isValidPubKey } from '../../../nostr/isValidPubKey.ts';
import type { NostrTasks } from '../../../nostr/NostrTasks.ts';
import type { AppSigner } from '../../../nostr/signers/AppSigner.ts';
import type { ExternalSignerTool } from '../../../nostr/signers/ExternalSignerTool.ts';
import type { SignerConfigs } from '../../../nostr/signers/SignerConfigs.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { Preferences } from '../../../platform/Preferences.ts';
import type { SignerApps } from '../../../platform/SignerApps.ts';
import type { VLCacheManager } from '../../../vl_cache_manager/VLCacheManager.ts';
import { LoginFailure, LoginFailureType } from '../LoginFailure.ts';

/** Logs in with an app on this phone that holds the key, and remembers which app each account has. */
export class SignerAppLogin {
  private tool: ExternalSignerTool | undefined;

  /** `apps` is undefined in a browser, which has no signer apps. */
  constructor(
    private readonly apps: SignerApps | undefined,
    private readonly cache: VLCacheManager,
    private readonly nostr: NostrTasks,
    private readonly preferences: Preferences,
    private readonly signers: SignerConfigs,
  ) {}

  /** Asks the app for the user's key, which the user allows there. Throws LoginFailure. */
  async login(signerKey: string): Promise<AppSigner> {
    const config = this.signers[signerKey];
    if (!config) throw failure('NoSignerAppError', `Signer configuration not found: ${signerKey}`);
    const { displayName, packageName } = config;
    const { apps } = this;
    const isThere =
      (await apps?.isAppInstalled(packageName)) || (await apps?.isNostrSignerSupported());
    if (!apps || !isThere) throw failure('NoSignerAppError', `${displayName} app is not installed`);
    const tool = await this.reach(apps, signerKey);
    const answer = await tool.getPubKey();
    if (!answer)
      throw failure('RefusedBySignerError', `${displayName} signature request was rejected`);
    const pubkey = answer.startsWith('npub') ? Nip19.decodePubkey(answer) : answer.toLowerCase();
    if (isValidPubKey(pubkey)) return this.signerFor(pubkey, tool);
    throw new LoginFailure(LoginFailureType.invalidKeyFormat, 'Invalid npub format');
  }

  /** Returns the signer with which the account has logged in, or else another one on this phone. */
  async signerOf(pubkey: string): Promise<AppSigner> {
    const signerKey = this.getSignerForPubkey(pubkey) ?? (await this.detectAvailableSigner());
    if (!this.apps || !signerKey)
      throw new Failure('NoSignerAppError', 'There is no signer app on this device');
    return this.signerFor(pubkey, await this.reach(this.apps, signerKey));
  }

  getSignerForPubkey(pubkey: string): string | undefined {
    const signerKey = this.cache.getForeverData(entryOf(pubkey));
    return typeof signerKey === 'string' ? signerKey : undefined;
  }

  /** Whether the account's app has been taken off this phone. */
  async isLost(pubkey: string): Promise<boolean> {
    const config = this.signers[this.getSignerForPubkey(pubkey) ?? ''];
    return config !== undefined && !(await this.apps?.isAppInstalled(config.packageName));
  }

  /** Stores which app signs for this user. Without a `signerKey` the entry is deleted. */
  async remember(pubkey: string, signerKey?: string): Promise<void> {
    await this.cache.saveForeverData(entryOf(pubkey), signerKey);
  }

  /** Loads the code for signer apps only when it is needed: most people have their key on this device. */
  private async reach(apps: SignerApps, signerKey: string): Promise<ExternalSignerTool> {
    const { ExternalSignerTool } = await import('../../../nostr/signers/ExternalSignerTool.ts');
    this.tool ??= new ExternalSignerTool(apps, this.preferences, this.signers);
    await this.tool.setSigner(signerKey);
    return this.tool;
  }

  private async signerFor(pubkey: string, tool: ExternalSignerTool): Promise<AppSigner> {
    const { AppSigner } = await import('../../../nostr/signers/AppSigner.ts');
    return new AppSigner(pubkey, tool, this.nostr);
  }

  private async detectAvailableSigner(): Promise<string | undefined> {
    for (const [signerKey, { packageName }] of Object.entries(this.signers)) {
      if (await this.apps?.isAppInstalled(packageName)) return signerKey;
    }
    return (await this.apps?.isNostrSignerSupported()) ? Object.keys(this.signers)[0] : undefined;
  }
}

function entryOf(pubkey: string): string {
  return `login_manager_signer_${pubkey}`;
}

function failure(name: string, message: string): LoginFailure {
  const cause = new Failure(name, message);
  return new LoginFailure(LoginFailureType.errorEnvironment, message, { cause });
}

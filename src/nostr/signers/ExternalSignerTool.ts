import type { Preferences } from '../../platform/Preferences.ts';
import type {
  SignerAnswer,
  SignerApps,
  SignerOperation,
  SignerRequest,
} from '../../platform/SignerApps.ts';
import { Event } from '../Event.ts';
import { generate64RandomHexChars } from '../Keychain.ts';
import { defaultPermissions } from './permissions.ts';
import type { SignerConfig, SignerConfigs } from './SignerConfigs.ts';

const CURRENT_SIGNER = 'current_signer';
const FIRST_CHOICE = 'amber';

/** Speaks with the app that the user has chosen: silently if it answers, otherwise it is opened. */
export class ExternalSignerTool {
  private currentConfig: SignerConfig | undefined;
  private readonly rejectedKinds = new Set<number>();

  constructor(
    private readonly apps: SignerApps,
    private readonly preferences: Preferences,
    private readonly signers: SignerConfigs,
  ) {
    this.currentConfig = signers[preferences.get(CURRENT_SIGNER) ?? ''];
  }

  /** For other modules: nobody here calls it yet. */
  getCurrentConfig(): SignerConfig | undefined {
    return this.currentConfig;
  }

  /** For the next start as well, if it can be stored. */
  async setSigner(key: string): Promise<void> {
    this.currentConfig = this.signers[key];
    await this.preferences.set(CURRENT_SIGNER, key).catch(console.error);
  }

  /** In hexadecimal or as an "npub", as the app likes it. */
  async getPubKey(): Promise<string | undefined> {
    const request = { permissions: defaultPermissions() };
    const answer = await this.ask('get_public_key', ['login'], request);
    return answer?.result || answer?.signature;
  }

  /** When the user has said no for good, they are not asked again about events of this kind. */
  async signEvent(event: Event, user: string): Promise<SignerAnswer | undefined> {
    if (this.rejectedKinds.has(event.kind)) return { rejected: 'true' };
    const json = JSON.stringify(Event.toJson(event));
    const request = { id: event.id, pubKey: '', current_user: user, extendParse: json };
    const answer = await this.ask('sign_event', [json, '', user], request);
    if (answer?.rejected === 'true') {
      this.rejectedKinds.add(Number(answer.rejected_kind || event.kind));
    }
    return answer;
  }

  convert(
    operation: Exclude<SignerOperation, 'get_public_key' | 'sign_event'>,
    { text, peer, user }: { text: string; peer: string; user: string },
  ): Promise<SignerAnswer | undefined> {
    const id = generate64RandomHexChars();
    const request = { id, pubKey: peer, current_user: user, extendParse: text };
    return this.ask(operation, [text, peer, user], request);
  }

  private async ask(
    type: SignerOperation,
    data: string[],
    request: Omit<SignerRequest, 'type' | 'packageName'>,
  ): Promise<SignerAnswer | undefined> {
    if (!this.currentConfig) await this.setSigner(FIRST_CHOICE);
    const { packageName = '' } = this.currentConfig ?? {};
    const contentProviderUri = `content://${packageName}.${type.toUpperCase()}`;
    const answer = await this.apps.query({ type, packageName, contentProviderUri, data });
    const isAnswer = answer && Object.values(answer).some(Boolean);
    return isAnswer ? answer : this.apps.open({ type, packageName, ...request });
  }
}

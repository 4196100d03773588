import { parseJson } from '../../src/nostr/checked.ts';
import { Event } from '../../src/nostr/Event.ts';
import type { KeySigner } from '../../src/nostr/signers/KeySigner.ts';
import type {
  SignerAnswer,
  SignerApps,
  SignerQuery,
  SignerRequest,
} from '../../src/platform/SignerApps.ts';

/** A phone with an app that holds somebody's key. */
export class SignerPhone implements SignerApps {
  isInstalled = true;
  /** Whether the app answers without being opened. */
  isAllowed = true;
  /** What the person does when the app opens. */
  decision: SignerAnswer | 'yes' | 'leave' = 'yes';
  readonly queries: SignerQuery[] = [];
  readonly requests: SignerRequest[] = [];

  constructor(private readonly owner: KeySigner) {}

  async isNostrSignerSupported(): Promise<boolean> {
    return true;
  }

  async isAppInstalled(packageName: string): Promise<boolean> {
    return this.isInstalled && packageName === 'com.aegis.app';
  }

  async query(query: SignerQuery): Promise<SignerAnswer | undefined> {
    this.queries.push(query);
    const [text = '', peer = ''] = query.data;
    return this.isAllowed ? this.answer(query.type, text, peer) : undefined;
  }

  async open(request: SignerRequest): Promise<SignerAnswer | undefined> {
    this.requests.push(request);
    const { type, extendParse = '', pubKey = '' } = request;
    if (this.decision === 'leave') return undefined;
    return this.decision === 'yes' ? this.answer(type, extendParse, pubKey) : this.decision;
  }

  private async answer(
    type: SignerQuery['type'],
    text: string,
    peer: string,
  ): Promise<SignerAnswer> {
    switch (type) {
      case 'get_public_key':
        return { result: this.owner.publicKey };
      case 'sign_event': {
        const signed = await this.owner.signEvent(Event.fromJson(parseJson(text)));
        return { signature: signed.sig, event: JSON.stringify(Event.toJson(signed)) };
      }
      case 'nip04_encrypt':
        return { result: await this.owner.encryptNip04(text, peer) };
      case 'nip04_decrypt':
        return { result: await this.owner.decryptNip04(text, peer) };
      case 'nip44_encrypt':
        return { result: await this.owner.encryptNip44(text, peer) };
      case 'nip44_decrypt':
        return { signature: await this.owner.decryptNip44(text, peer) };
    }
  }
}

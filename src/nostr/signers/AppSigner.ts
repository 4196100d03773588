import type { SignerAnswer } from '../../platform/SignerApps.ts';
import { parseJson } from '../checked.ts';
import { Nip59 } from '../codecs/chats/Nip59.ts';
import { Event } from '../Event.ts';
import type { NostrTasks } from '../NostrTasks.ts';
import type { Signer } from '../Signer.ts';
import { Unreadable } from '../Unreadable.ts';
import type { ExternalSignerTool } from './ExternalSignerTool.ts';

/** Signs with the app on this phone that holds the user's key. */
export class AppSigner implements Signer {
  constructor(
    readonly publicKey: string,
    private readonly tool: ExternalSignerTool,
    private readonly tasks: Pick<NostrTasks, 'isValid'>,
  ) {}

  async signEvent(event: Event): Promise<Event> {
    const answer = await this.tool.signEvent(event, this.publicKey);
    const signed = Event.fromJson(parseJson(outputOf(answer, answer?.event)));
    if (signed.pubkey !== this.publicKey) {
      throw new Error('The signer app has signed as somebody else. Choose your account in it.');
    }
    return signed;
  }

  encryptNip04(text: string, peer: string): Promise<string> {
    return this.convert('nip04_encrypt', text, peer);
  }

  decryptNip04(payload: string, peer: string): Promise<string> {
    return this.convert('nip04_decrypt', payload, peer);
  }

  encryptNip44(text: string, peer: string): Promise<string> {
    return this.convert('nip44_encrypt', text, peer);
  }

  decryptNip44(payload: string, peer: string): Promise<string> {
    return this.convert('nip44_decrypt', payload, peer);
  }

  openGiftWrap(wrap: Event): Promise<Event> {
    return Nip59.decode(wrap, {
      decryptNip44: (payload, peer) => this.decryptNip44(payload, peer),
      isValid: this.tasks.isValid,
    });
  }

  private async convert(
    operation: Parameters<ExternalSignerTool['convert']>[0],
    text: string,
    peer: string,
  ): Promise<string> {
    const answer = await this.tool.convert(operation, { text, peer, user: this.publicKey });
    return outputOf(answer, answer?.result || answer?.signature);
  }
}

function outputOf(answer: SignerAnswer | undefined, output: string | undefined): string {
  if (answer?.rejected === 'true') throw new Unreadable('The signer app refuses to do this.');
  if (!output) throw new Error('The signer app does not answer. Open it and try again.');
  return output;
}

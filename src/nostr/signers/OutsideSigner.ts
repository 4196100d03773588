import { Failure } from '../../platform/Failure.ts';
import { Nip59 } from '../codecs/chats/Nip59.ts';
import { embeddedEvent } from '../codecs/notes/embeddedEvent.ts';
import type { Event } from '../Event.ts';
import type { NostrTasks } from '../NostrTasks.ts';
import type { Signer } from '../Signer.ts';

export type Conversion = 'nip04_encrypt' | 'nip04_decrypt' | 'nip44_encrypt' | 'nip44_decrypt';

/** A signer whose key is not in this app: another program does all that needs the key. */
export abstract class OutsideSigner implements Signer {
  constructor(
    readonly publicKey: string,
    private readonly tasks: Pick<NostrTasks, 'isValid'>,
  ) {}

  /** Returns the signed event in JSON. */
  protected abstract sign(event: Event): Promise<string>;

  protected abstract convert(conversion: Conversion, text: string, peer: string): Promise<string>;

  async signEvent(event: Event): Promise<Event> {
    const signed = await embeddedEvent(await this.sign(event), this.tasks);
    // In an encrypted chat its words would be taken for the user's, though it has no key to the chat.
    if (!signed || wordsOf(signed) !== wordsOf(event))
      throw new Error('The signer has not signed this');
    if (signed.pubkey === this.publicKey) return signed;
    throw new Failure('OtherSignerAccountError', 'The signer has signed as somebody else');
  }

  encryptNip04(text: string, peer: string): Promise<string> {
    return this.ask('nip04_encrypt', text, peer);
  }

  decryptNip04(payload: string, peer: string): Promise<string> {
    return this.ask('nip04_decrypt', payload, peer);
  }

  encryptNip44(text: string, peer: string): Promise<string> {
    return this.ask('nip44_encrypt', text, peer);
  }

  decryptNip44(payload: string, peer: string): Promise<string> {
    return this.ask('nip44_decrypt', payload, peer);
  }

  openGiftWrap(wrap: Event): Promise<Event> {
    return Nip59.decode(wrap, {
      decryptNip44: (payload, peer) => this.decryptNip44(payload, peer),
      isValid: this.tasks.isValid,
    });
  }

  /** After a failure, some signers return an empty text, or the one that they got. */
  private async ask(conversion: Conversion, text: string, peer: string): Promise<string> {
    const answer = await this.convert(conversion, text, peer);
    if (answer && answer !== text) return answer;
    throw new Error('The signer has not done it');
  }
}

function wordsOf({ kind, tags, content }: Event): string {
  return JSON.stringify([kind, tags, content]);
}

import { inBatches } from '../../platform/threads/inBatches.ts';
import type { Event } from '../Event.ts';
import type { Keychain } from '../Keychain.ts';
import type { NostrTasks } from '../NostrTasks.ts';
import type { Signer } from '../Signer.ts';
import { Unreadable } from '../Unreadable.ts';

/** The private key may still be on its way. */
type Keys = Pick<Keychain, 'public'> & { readonly private: string | Promise<string> };

/** Signs with a key in memory. A worker does the work. */
export class KeySigner implements Signer {
  readonly publicKey: string;

  private readonly openTogether = inBatches(
    async (wraps: Event[]) => this.tasks.openGiftWraps(wraps, await this.keychain.private),
    { inTurn: true },
  );

  constructor(
    private readonly keychain: Keys,
    private readonly tasks: NostrTasks,
  ) {
    this.publicKey = keychain.public;
  }

  async signEvent(event: Event): Promise<Event> {
    return this.tasks.signEvent(event, await this.keychain.private);
  }

  async encryptNip04(text: string, peer: string): Promise<string> {
    return this.tasks.encryptNip04(text, peer, await this.keychain.private);
  }

  async decryptNip04(payload: string, peer: string): Promise<string> {
    return this.tasks.decryptNip04(payload, peer, await this.keychain.private);
  }

  async encryptNip44(text: string, peer: string): Promise<string> {
    return this.tasks.encryptNip44(text, peer, await this.keychain.private);
  }

  async decryptNip44(payload: string, peer: string): Promise<string> {
    return this.tasks.decryptNip44(payload, peer, await this.keychain.private);
  }

  async openGiftWrap(wrap: Event): Promise<Event> {
    const opened = await this.openTogether(wrap);
    if ('event' in opened) return opened.event;
    throw new Unreadable(opened.unreadable);
  }
}

import type { Event } from '../../nostr/Event.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import { keychainOf } from '../../nostr/Keychain.ts';
import { KeySigner } from '../../nostr/signers/KeySigner.ts';
import { NIP46Command, Nip46 } from '../../nostr/signers/Nip46.ts';
import { type Conversion, OutsideSigner } from '../../nostr/signers/OutsideSigner.ts';
import { Failure } from '../../platform/Failure.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';
import { isRelayUrl } from '../common/network/isRelayUrl.ts';
import { Turns } from '../common/thread/Turns.ts';
import type { NIP46ConnectionStatus } from './NIP46ConnectionStatus.ts';
import { RemoteSignerSession, type SignerNeeds } from './RemoteSignerSession.ts';

const MOST_DECRYPTIONS = 4;
/** Some signers never answer to the greeting. */
const LONGEST_GREETING = 10_000;

const conversions = {
  nip04_encrypt: NIP46Command.nip04Encrypt,
  nip04_decrypt: NIP46Command.nip04Decrypt,
  nip44_encrypt: NIP46Command.nip44Encrypt,
  nip44_decrypt: NIP46Command.nip44Decrypt,
};

/** What is stored with an account whose key is with a remote signer. */
export interface RemoteAccess {
  /** Begins with "bunker://", as the signer shows it. Its secret works only once. */
  uri: string;
  /** From then on the signer knows us by this key, which is for nothing else. */
  clientPrivateKey: string;
}

export interface LoginOptions {
  /** If it is known, nothing has to be asked. */
  publicKey?: string;
  /** Ends a login that people do not wait for any more. */
  signal?: AbortSignal;
}

/** Signs with a program elsewhere that holds the user's key, from login to logout. */
export class RemoteSigner extends OutsideSigner {
  /** Asks the signer whose key it holds. With a known `publicKey` it returns at once, and connects meanwhile. */
  static async loginWithNip46URI(
    { uri, clientPrivateKey }: RemoteAccess,
    needs: SignerNeeds,
    { publicKey, signal }: LoginOptions = {},
  ): Promise<RemoteSigner> {
    const { relays, ...signer } = Nip46.parseBunkerUri(uri);
    const connection = { ...signer, relays: relays.filter(isRelayUrl) };
    if (!isValidPubKey(connection.remotePubkey) || !connection.relays.length) {
      throw new Failure('SignerLinkError', 'This is not the whole address of a signer');
    }
    const client = new KeySigner(await keychainOf(clientPrivateKey, needs.nostr), needs.nostr);
    const session = new RemoteSignerSession(connection, client, needs);
    const greeting = session.sendConnect();
    greeting.catch(() => {}); // each request tells its own failure
    const giveUp = () => void session.close();
    signal?.addEventListener('abort', giveUp);
    try {
      return new RemoteSigner(publicKey ?? (await askForKey(session, greeting)), session, needs);
    } catch (error) {
      await session.close();
      throw error;
    } finally {
      signal?.removeEventListener('abort', giveUp);
    }
  }

  /**
   * Old messages may come by the hundred, and nobody waits for them as for what they have just written. The last one is
   * read first: it is new, or the second half of one that has been begun.
   */
  private readonly decryptions = new Turns(MOST_DECRYPTIONS);

  private constructor(
    publicKey: string,
    private readonly session: RemoteSignerSession,
    { nostr }: Pick<CoreNeeds, 'nostr'>,
  ) {
    super(publicKey, nostr);
  }

  get status(): ValueNotifier<NIP46ConnectionStatus> {
    return this.session.status;
  }

  /** Call it when people return to the app. */
  checkAndReconnectIfNeeded(): Promise<void> {
    return this.session.checkAndReconnectIfNeeded();
  }

  /** Call it when relays are to be reached another way, such as through Tor. */
  resetConnection(): void {
    this.session.resetConnection();
  }

  /** For the logout. Requests that still wait fail. */
  close(): Promise<void> {
    return this.session.close();
  }

  protected sign(event: Event): Promise<string> {
    return this.session.askPeople(NIP46Command.signEvent(event));
  }

  protected convert(conversion: Conversion, text: string, peer: string): Promise<string> {
    const ask = () => this.session.sendToRemoteSigner(conversions[conversion](peer, text));
    const isDecryption = conversion === 'nip04_decrypt' || conversion === 'nip44_decrypt';
    return isDecryption ? this.decryptions.run(undefined, ask, { isFirst: true }) : ask();
  }
}

/** The user's key, which can be another one than the signer's own. */
async function askForKey(session: RemoteSignerSession, greeting: Promise<void>): Promise<string> {
  const ask = () => session.sendToRemoteSigner(NIP46Command.getPublicKey());
  await inTime(
    greeting.catch(() => {}),
    LONGEST_GREETING,
  );
  const publicKey = await ask().catch(async () => {
    // Some signers do not listen before somebody has approved the greeting.
    await greeting;
    return ask();
  });
  if (!isValidPubKey(publicKey)) throw new Error('The signer has not told whose key it holds');
  return publicKey.toLowerCase();
}

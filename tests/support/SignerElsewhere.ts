import { decrypt, encrypt, getConversationKey } from 'nostr-tools/nip44';
import { type Event, generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { sign, TestClient } from '../../dev/relay/testClient.ts';
import type { KeySigner } from '../../src/nostr/signers/KeySigner.ts';
import type { SignerOperation } from '../../src/platform/SignerApps.ts';
import { SignerPhone } from './SignerPhone.ts';

const REMOTE_SIGNING = 24133;

interface Answer {
  result?: string;
  error?: string;
}

/** A program that holds somebody's key and signs for them, over a relay and with another key of its own. */
export class SignerElsewhere {
  readonly heard: string[] = [];
  /** What it answers to a method, one after the other, instead of doing it. Nothing at all for "nothing". */
  readonly answers: Partial<Record<string, (Answer | 'nothing')[]>> = {};
  private readonly key = generateSecretKey();
  private readonly phone: SignerPhone;

  private constructor(
    private readonly relayUrl: string,
    private readonly client: TestClient,
    owner: KeySigner,
  ) {
    this.phone = new SignerPhone(owner);
  }

  static async start(relayUrl: string, owner: KeySigner): Promise<SignerElsewhere> {
    const signer = new SignerElsewhere(relayUrl, await TestClient.connect(relayUrl), owner);
    signer.client.send('REQ', 'requests', { kinds: [REMOTE_SIGNING], '#p': [signer.publicKey] });
    await signer.client.next('EOSE');
    signer.listen().catch(console.error);
    return signer;
  }

  get publicKey(): string {
    return getPublicKey(this.key);
  }

  get uri(): string {
    return `bunker://${this.publicKey}?relay=${this.relayUrl}&secret=once`;
  }

  private async listen(): Promise<void> {
    for (;;) {
      const [, request]: [string, Event] = (await this.client.next('EVENT')) as [string, Event];
      const conversation = getConversationKey(this.key, request.pubkey);
      const { id, method, params } = JSON.parse(decrypt(request.content, conversation));
      this.heard.push(method);
      const answer = this.answers[method]?.shift() ?? (await this.answer(method, params));
      if (answer === 'nothing') continue;
      const content = (reply: Answer) => encrypt(JSON.stringify({ id, ...reply }), conversation);
      this.client.send(
        'EVENT',
        sign(this.key, REMOTE_SIGNING, [['p', request.pubkey]], content(answer)),
      );
    }
  }

  private async answer(method: string, [first = '', second = '']: string[]): Promise<Answer> {
    if (method === 'connect') return second === 'once' ? { result: 'ack' } : { error: 'unknown' };
    const [peer, text] = method === 'sign_event' ? ['', first] : [first, second];
    const type = method as SignerOperation;
    const answer = await this.phone.query({
      type,
      packageName: '',
      contentProviderUri: '',
      data: [text, peer],
    });
    return { result: answer?.event ?? answer?.result ?? answer?.signature };
  }
}

import { decrypt, encrypt, getConversationKey } from 'nostr-tools/nip44';
import { type Event, generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { sign, TestClient } from '../../dev/relay/TestClient.ts';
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
  /** The kinds of the events that nobody had allowed once and for all: people are asked about each of them. */
  readonly confirmed: number[] = [];
  /** What it answers to a method instead of doing it. */
  answers: Record<string, Answer | Promise<Answer> | 'nothing'> = {};
  /** In milliseconds. It does one thing after the other, and takes so long for each. */
  delay = 0;
  /** Where its owner has to approve each request before it is done, and when they have. */
  approval: { page: string; isGiven: Promise<void> } | undefined;
  /** With which key it answers. */
  voice = generateSecretKey();
  private readonly key = this.voice;
  private permissions: string[] = [];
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
    const publicKey = getPublicKey(signer.key);
    signer.client.send('REQ', 'requests', { kinds: [REMOTE_SIGNING], '#p': [publicKey] });
    await signer.client.next('EOSE');
    signer.listen().catch(console.error);
    return signer;
  }

  get uri(): string {
    return `bunker://${getPublicKey(this.key)}?relay=${this.relayUrl}&secret=once`;
  }

  private async listen(): Promise<void> {
    for (;;) {
      const [, request]: Event[] = await this.client.next('EVENT');
      if (request) await this.receive(request);
    }
  }

  private async receive({ pubkey, content }: Event): Promise<void> {
    const { id, method, params } = JSON.parse(
      decrypt(content, getConversationKey(this.key, pubkey)),
    );
    this.heard.push(method);
    if (this.delay) await new Promise((resolve) => setTimeout(resolve, this.delay));
    const reply = (answer: Answer) => {
      const text = JSON.stringify({ id, ...answer });
      const payload = encrypt(text, getConversationKey(this.voice, pubkey));
      this.client.send('EVENT', sign(this.voice, REMOTE_SIGNING, [['p', pubkey]], payload));
    };
    if (this.approval) reply({ result: 'auth_url', error: this.approval.page });
    await this.approval?.isGiven;
    const answer = await (this.answers[method] ?? this.answer(method, params));
    if (answer !== 'nothing') reply(answer);
  }

  private async answer(
    method: string,
    [first = '', second = '', third = '']: string[],
  ): Promise<Answer> {
    if (method === 'connect') {
      this.permissions = third.split(', ');
      return second === 'once' ? { result: 'ack' } : { error: 'unknown' };
    }
    if (method === 'sign_event') {
      const { kind } = JSON.parse(first);
      if (!this.permissions.includes(`sign_event:${kind}`)) this.confirmed.push(kind);
    }
    const answer = await this.phone.query({
      type: method as SignerOperation,
      data: method === 'sign_event' ? [first] : [second, first],
      packageName: '',
      contentProviderUri: '',
    });
    return { result: answer?.event ?? answer?.result ?? answer?.signature };
  }
}

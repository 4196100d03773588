import { encrypt } from 'nostr-tools/nip04';
import { unwrapEvent, wrapManyEvents } from 'nostr-tools/nip59';
import {
  type EventTemplate,
  finalizeEvent,
  generateSecretKey,
  getPublicKey,
} from 'nostr-tools/pure';
import { Relay, useWebSocketImplementation } from 'nostr-tools/relay';
import WebSocket from 'ws';

useWebSocketImplementation(WebSocket);

interface Written {
  /** In seconds, if that was not now. */
  createdAt?: number;
  /** What the group is called. */
  subject?: string;
  /** Receivers who are named and get nothing. */
  others?: string[];
}

/** Somebody who writes with another Nostr app, and knows nothing of ours. */
export class OtherApp {
  readonly publicKey: string;

  private constructor(
    private readonly relay: Relay,
    readonly key: Uint8Array,
  ) {
    this.publicKey = getPublicKey(key);
  }

  static async connect(relayUrl: string, key = generateSecretKey()): Promise<OtherApp> {
    return new OtherApp(await Relay.connect(relayUrl), key);
  }

  async publish(event: Partial<EventTemplate> & Pick<EventTemplate, 'kind'>): Promise<void> {
    const now = Math.floor(Date.now() / 1000);
    await this.relay.publish(
      finalizeEvent({ content: '', tags: [], created_at: now, ...event }, this.key),
    );
  }

  /** With a wrap for each of them and one for the own devices, as apps do today. */
  async write(
    receivers: string[],
    text: string,
    { createdAt, subject, others = [] }: Written = {},
  ) {
    const people = [...receivers, ...others].map((publicKey) => ['p', publicKey]);
    const tags = subject ? [...people, ['subject', subject]] : people;
    const time = createdAt && { created_at: createdAt };
    const message = { kind: 14, content: text, tags, ...time };
    for (const wrap of wrapManyEvents(message, this.key, receivers)) await this.relay.publish(wrap);
  }

  /** Without a wrap, as older apps do. */
  async writeUnwrapped(receiver: string, text: string, { createdAt }: Written = {}) {
    const content = encrypt(this.key, receiver, text);
    const time = createdAt && { created_at: createdAt };
    await this.publish({ kind: 4, content, tags: [['p', receiver]], ...time });
  }

  /** What others have written to them. */
  async read(): Promise<string[]> {
    await this.relay.auth(async (event) => finalizeEvent(event, this.key));
    const wraps = await this.stored({ kinds: [1059], '#p': [this.publicKey] });
    const messages = wraps.map((wrap) => unwrapEvent(wrap, this.key));
    return messages.flatMap(({ pubkey, content }) => (pubkey === this.publicKey ? [] : [content]));
  }

  /** The profile that everybody sees on this relay. */
  async readProfile() {
    const [profile] = await this.stored({ kinds: [0], authors: [this.publicKey] });
    if (!profile) return undefined;
    return { ...profile, content: JSON.parse(profile.content) };
  }

  close(): void {
    this.relay.close();
  }

  private stored(filter: Parameters<Relay['subscribe']>[0][number]) {
    type Found = Parameters<typeof unwrapEvent>[0][];
    return new Promise<Found>((resolve) => {
      const found: Found = [];
      const subscription = this.relay.subscribe([filter], {
        onevent: (event) => void found.push(event),
        oneose: () => {
          subscription.close();
          resolve(found);
        },
      });
    });
  }
}

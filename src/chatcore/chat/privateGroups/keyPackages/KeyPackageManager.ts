import {
  KEY_PACKAGE,
  type KeyPackageEvent,
  Nip104,
  REPLACEABLE_KEY_PACKAGE,
} from '../../../../nostr/codecs/chats/Nip104.ts';
import { Nip9 } from '../../../../nostr/codecs/notes/Nip9.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { expectSuccess } from '../../../../nostr/expectSuccess.ts';
import { Unreadable } from '../../../../nostr/Unreadable.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import { fetchEvents } from '../../../common/network/askRelays.ts';
import {
  fromKeyPackageEvent,
  type KeyPackageDBISAR,
  toKeyPackageEvent,
} from './KeyPackageDBISAR.ts';
import { KeyPackageStore } from './KeyPackageStore.ts';

/** Written into each package: of somebody's packages those of this app are preferred. */
export const CLIENT = 'Sovna';
const TWO_HUNDRED_YEARS = 200 * 365 * 86_400;

export const KEY_PACKAGES = [KEY_PACKAGE, REPLACEABLE_KEY_PACKAGE];
const MOST_FOUND = 10;
/** In letters, with all that its event says. Most have a thousand, and all are read to find out whom the user can write to. */
const LONGEST_KEY_PACKAGE = 10_000;

/** The user's own key package, with which others can always invite them, and those that others publish. */
export class KeyPackageManager {
  readonly store: KeyPackageStore;
  private creation: Promise<KeyPackageEvent> | undefined;

  constructor(private readonly circle: OpenCircle) {
    this.store = new KeyPackageStore(circle);
  }

  /** Returns the user's key package, or a new one. `ensurePermanentKeyPackageOnRelay` publishes it. */
  async createPermanentKeyPackage(relays: string[] = []): Promise<KeyPackageEvent> {
    const [newest] = await this.store.getLocalKeyPackagesByType(this.circle.signer.publicKey);
    if (newest) return toKeyPackageEvent(newest);
    const creation = this.creation ?? this.makeKeyPackage(relays);
    this.creation = creation;
    try {
      return await creation;
    } finally {
      this.creation = undefined;
    }
  }

  /** Replaces one that has expired, or that too many people know. Invitations made with the old ones still work. */
  async recreatePermanentKeyPackage(relays: string[] = []): Promise<KeyPackageEvent> {
    const old = await this.store.getLocalKeyPackagesByType(this.circle.signer.publicKey);
    const made = await this.makeKeyPackage(relays);
    const published = this.circle.isHosted ? await this.publishKeyPackageEventToRelays(made) : made;
    await this.store.delete(old);
    const deletion = this.deleteFromRelays(old.map(({ eventId }) => eventId));
    this.circle.work.start('Deleting old key packages', deletion);
    return published;
  }

  /** Call it once the relay is connected. Only hosted circles keep key packages for everybody. */
  async ensurePermanentKeyPackageOnRelay(): Promise<void> {
    if (!this.circle.isHosted) return;
    const keyPackage = await this.createPermanentKeyPackage();
    const { connect, relay } = this.circle;
    const filter = { ids: [keyPackage.eventId], kinds: [REPLACEABLE_KEY_PACKAGE] };
    const [published] = await fetchEvents(connect, filter, [relay]);
    if (!published) await this.publishKeyPackageEventToRelays(keyPackage);
  }

  /** Returns the key package with the id under which others find it. */
  async publishKeyPackageEventToRelays(keyPackage: KeyPackageEvent): Promise<KeyPackageEvent> {
    const { connect, relay, signer } = this.circle;
    // Of two from the same second a relay may keep the old one.
    const own = await this.store.getLocalKeyPackagesByType(signer.publicKey);
    const last = Math.max(...own.map(({ createTime }) => createTime), 0);
    const createdAt = Math.max(currentUnixTimestampSeconds(), last + 1);
    const event = await this.sign(keyPackage, REPLACEABLE_KEY_PACKAGE, createdAt);
    expectSuccess(await connect.sendEvent(event, { toRelays: [relay] }));
    return this.keepOwn(event);
  }

  /** Asks the circle's relays, and keeps what can be used. */
  async searchAndStoreKeyPackages(pubKey: string): Promise<KeyPackageEvent[]> {
    const filter = { authors: [pubKey], kinds: KEY_PACKAGES, limit: MOST_FOUND };
    const events = await fetchEvents(this.circle.connect, filter);
    const found = await Promise.all(events.map((event) => this.keepIfUsable(event)));
    return found.filter((keyPackage) => keyPackage !== undefined);
  }

  /** Takes a key package that its owner has published, or sent to the user alone. */
  async handleKeyPackageEvent(event: Event): Promise<void> {
    const keyPackage = await this.read(event);
    // Somebody with a newer key package may have a new phone, on which there is no chat with them.
    const isForNextChat = await this.store.hasOlder(keyPackage);
    await this.store.saveKeyPackage({ ...keyPackage, isForNextChat });
    if (event.pubkey !== this.circle.signer.publicKey) await this.store.makeRoom(event.pubkey);
  }

  /** Returns the record of somebody else's key package. Fails as `Unreadable` when it cannot be used. */
  async read(event: Event): Promise<KeyPackageDBISAR> {
    if (JSON.stringify(event).length > LONGEST_KEY_PACKAGE)
      throw new Unreadable('The key package is too long');
    const keyPackage = Nip104.decodeKeyPackageEvent(event);
    await this.checkValidKeypackage(keyPackage);
    return fromKeyPackageEvent(keyPackage, { event: JSON.stringify(Event.toJson(event)) });
  }

  /** Returns the event for the members of a group, or for one friend. */
  async getKeyPackageEventForGroup(): Promise<Event> {
    return this.sign(await this.createPermanentKeyPackage(), KEY_PACKAGE);
  }

  /** Fails as `Unreadable` when it does not suit this app, or is not for inviting its author. */
  async checkValidKeypackage(keyPackage: KeyPackageEvent): Promise<void> {
    const { engine } = this.circle;
    const { extensions } = await engine.getExtensions();
    const { ciphersuite } = await engine.getCiphersuite();
    const isSuitable =
      keyPackage.ciphersuite === ciphersuite &&
      keyPackage.extensions.length > 0 &&
      keyPackage.extensions.every((name) => name === extensions);
    if (!isSuitable) throw new Unreadable('The key package is for other apps');
    await this.checkOwner(keyPackage);
  }

  /** Fails as `Unreadable` when it is damaged, expired or forged, or invites somebody else. */
  async checkOwner({
    encodedKeyPackage,
    pubkey,
  }: Pick<KeyPackageEvent, 'encodedKeyPackage' | 'pubkey'>): Promise<void> {
    const { member_pubkey } = await this.circle.engine
      .getKeyPackageOwner(encodedKeyPackage)
      .catch((error) => {
        throw new Unreadable(error.message);
      });
    if (member_pubkey !== pubkey) throw new Unreadable('The key package invites somebody else');
  }

  private async makeKeyPackage(relays: string[]): Promise<KeyPackageEvent> {
    const { engine, relay, signer } = this.circle;
    const { encoded_key_package: encodedKeyPackage, tags } = await engine.createKeyPackageForEvent(
      signer.publicKey,
      relays.length ? relays : [relay],
      CLIENT,
      TWO_HUNDRED_YEARS,
    );
    return this.keepOwn(await Nip104.encodeKeyPackageEvent({ encodedKeyPackage, tags }, signer));
  }

  private sign(keyPackage: KeyPackageEvent, kind: number, createdAt?: number): Promise<Event> {
    const { encodedKeyPackage, mlsProtocolVersion, ciphersuite, extensions, relays, client } =
      keyPackage;
    const tags = [
      ['mls_protocol_version', mlsProtocolVersion],
      ['mls_ciphersuite', ciphersuite],
      ['mls_extensions', ...extensions],
      ['relays', ...relays],
      ['client', client],
    ];
    const draft = { encodedKeyPackage, tags, kind, createdAt };
    return Nip104.encodeKeyPackageEvent(draft, this.circle.signer);
  }

  private async keepOwn(event: Event): Promise<KeyPackageEvent> {
    const keyPackage = Nip104.decodeKeyPackageEvent(event);
    await this.store.saveKeyPackage(fromKeyPackageEvent(keyPackage, { isPublished: true }));
    return keyPackage;
  }

  private async keepIfUsable(event: Event): Promise<KeyPackageEvent | undefined> {
    try {
      await this.handleKeyPackageEvent(event);
      return Nip104.decodeKeyPackageEvent(event);
    } catch {
      return undefined;
    }
  }

  private async deleteFromRelays(eventIds: string[]): Promise<void> {
    if (!eventIds.length) return;
    const { connect, signer } = this.circle;
    await connect.sendEvent(await Nip9.encode({ eventIds }, signer));
  }
}

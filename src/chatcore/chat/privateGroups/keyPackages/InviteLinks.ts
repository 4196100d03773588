import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import { fetchEvents } from '../../../common/network/askRelays.ts';
import { fromKeyPackageEvent, type KeyPackageDBISAR } from './KeyPackageDBISAR.ts';
import { CLIENT, KEY_PACKAGES, type KeyPackageManager } from './KeyPackageManager.ts';

/** For a key package that is new here: one that is known already stays as it is. */
const FOR_NEXT_CHAT = { isForNextChat: true };

/**
 * Links and codes with which people let others start a chat with them. Each operation fails with a sentence when the
 * link's key package cannot be used, and has then changed nothing.
 */
export class InviteLinks {
  constructor(
    private readonly circle: OpenCircle,
    private readonly keyPackages: KeyPackageManager,
  ) {}

  /** Takes a link that names the event with the key package. */
  async handlePermanentInviteLink(eventId: string): Promise<KeyPackageDBISAR> {
    const { store } = this.keyPackages;
    const known = await store.findByEventId(eventId);
    if (known) return known;
    const filter = { ids: [eventId], kinds: KEY_PACKAGES };
    const [event] = await fetchEvents(this.circle.connect, filter);
    if (!event) throw new Error('The invitation is no longer valid');
    const keyPackage = Nip104.decodeKeyPackageEvent(event);
    await this.keyPackages.checkOwner(keyPackage);
    const old = await store.getLocalKeyPackagesByType(keyPackage.pubkey);
    const record = await store.saveKeyPackage(fromKeyPackageEvent(keyPackage, FOR_NEXT_CHAT));
    // A link may be older than what its owner has published since.
    await store.delete(old.filter(({ createTime }) => createTime < record.createTime));
    return record;
  }

  /** Fails with a sentence when the key package in the link is not that of the person whom the link names. */
  checkOneTimeInviteLink({ keypackage, pubkey }: { keypackage: string; pubkey: string }) {
    return this.keyPackages.checkOwner({ encodedKeyPackage: keypackage, pubkey });
  }

  /** Takes a link that carries the key package itself. Anybody can write one, so it replaces no other key package. */
  async handleOneTimeInviteLink(
    encodedKeyPackage: string,
    relays: string[],
    pubkey: string,
  ): Promise<KeyPackageDBISAR> {
    const { engine } = this.circle;
    await this.keyPackages.checkOwner({ encodedKeyPackage, pubkey });
    const { ciphersuite } = await engine.getCiphersuite();
    const { extensions } = await engine.getExtensions();
    return this.keyPackages.store.saveKeyPackage(
      fromKeyPackageEvent(
        {
          pubkey,
          encodedKeyPackage,
          relays,
          eventId: '',
          createTime: currentUnixTimestampSeconds(),
          mlsProtocolVersion: '1.0',
          ciphersuite,
          extensions: [extensions],
          client: CLIENT,
        },
        FOR_NEXT_CHAT,
      ),
    );
  }
}

import { asList, parseJson } from '../../nostr/checked.ts';
import { Nip42 } from '../../nostr/codecs/Nip42.ts';
import { Event } from '../../nostr/Event.ts';
import { frames } from '../../nostr/frames.ts';
import { generateNewKeychain } from '../../nostr/Keychain.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import { KeySigner } from '../../nostr/signers/KeySigner.ts';
import type { RelayGroupActions } from '../chat/relayGroups/RelayGroupActions.ts';
import { newRelayGroup } from '../chat/relayGroups/RelayGroupDBISAR.ts';
import type { CircleConfig } from '../circle/CircleConfig.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import { Turns } from '../common/thread/Turns.ts';

/** Asks the push relay to wake somebody. */
const PUSH_TRIGGER = 20285;

/**
 * The push relay wakes phones whose app is closed. To register there, the user makes a group on it that is named by their
 * key. The group's description is the request for events that name the user.
 */
export class NotificationHelper {
  /** The relay that wakes phones. Empty where the operator has none. */
  readonly serverRelay: string;
  /** What the registration is to name. Empty when the user wants none. */
  private deviceId = '';
  private readonly turns = new Turns();

  constructor(
    private readonly circle: OpenCircle,
    private readonly config: CircleConfig,
    private readonly relayGroups: RelayGroupActions,
  ) {
    this.serverRelay = circle.needs.operator.endpoints.pushRelay?.address ?? '';
  }

  /** The last choice since the circle was entered. */
  get isRegistrationWanted(): boolean {
    return this.deviceId !== '';
  }

  /** An empty `deviceId` ends the registration. The last call holds. Fails when the relay does not say what it has. */
  updateNotificationDeviceId(deviceId: string): Promise<OKEvent> {
    this.deviceId = deviceId;
    const turn = this.turns.run('registration', () => this.register(deviceId));
    return this.circle.work.track(turn);
  }

  removeNotification(): Promise<OKEvent> {
    return this.updateNotificationDeviceId('');
  }

  /** Returns what shows the push relay who the user is. The phone's push service, which needs it, never gets the key. */
  async generateAuthJson(challenge: string): Promise<string> {
    const { serverRelay: relay } = this;
    return frames.auth(await Nip42.encode({ challenge, relay }, this.circle.signer));
  }

  /** Wakes people for whom there is something to read. Callers don't wait for it, and don't hear when it fails. */
  wake(people: readonly string[]): void {
    const others = people.filter((pubKey) => pubKey !== this.circle.signer.publicKey);
    const isAllowed = this.config.current.value.allowSendNotification !== false;
    if (!this.serverRelay || !isAllowed || !others.length) return;
    this.circle.work.track(this.sendNotification(others).catch(() => {}));
  }

  /** Signs with a new key each time: the push relay learns who is written to, but not by whom. */
  private async sendNotification(people: readonly string[]): Promise<void> {
    const { connect, needs } = this.circle;
    if (!(await this.connect())) return;
    const signer = new KeySigner(await generateNewKeychain(needs.nostr), needs.nostr);
    const tags = people.map((pubKey) => ['p', pubKey]);
    const event = await Event.from({ kind: PUSH_TRIGGER, tags }, signer);
    await connect.sendEvent(event, { toRelays: [this.serverRelay], isForNow: true });
  }

  private async register(deviceId: string): Promise<OKEvent> {
    const { relayGroups, serverRelay: relay } = this;
    const { publicKey } = this.circle.signer;
    const silence = { eventId: '', status: false, message: 'server disconnected' };
    if (!(await this.connect())) return { ...silence, isUnanswered: true };
    const found = await relayGroups.searchGroupMetadataFromRelay(publicKey, relay);
    if (found?.relayPubkey && isRequestOf(deviceId, found.about))
      return { eventId: '', status: true, message: 'already updated' };
    const group = found ?? newRelayGroup({ groupId: publicKey, relay, author: publicKey });
    // The relay may have the group without showing it. Then it refuses to create it, but lets its owner describe it.
    const creation = found ? undefined : await relayGroups.createGroup(group);
    if (creation?.isUnanswered) return creation;
    return relayGroups.editMetadata(group, frames.request(deviceId, [{ '#p': [publicKey] }]));
  }

  private connect(): Promise<boolean> {
    return this.circle.connect.connect(this.serverRelay, RelayKind.notification);
  }
}

function isRequestOf(deviceId: string, about: string): boolean {
  try {
    const [type, id] = asList(parseJson(about));
    return type === 'REQ' && id === deviceId;
  } catch {
    return false;
  }
}

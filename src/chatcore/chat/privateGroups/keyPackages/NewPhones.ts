import { parseJson } from '../../../../nostr/checked.ts';
import { Nip17 } from '../../../../nostr/codecs/chats/Nip17.ts';
import { KEY_PACKAGE, Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import { expectSuccess } from '../../../../nostr/expectSuccess.ts';
import type { Wrapping } from '../../../../nostr/NostrTasks.ts';
import { trace } from '../../../../nostr/trace.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import { LARGEST_CLOCK_FAULT } from '../../../common/believableTime.ts';
import { type GroupDBISAR, otherPubkey } from '../GroupDBISAR.ts';
import type { GroupRecords } from '../GroupRecords.ts';
import { CLIENT, type KeyPackageManager } from './KeyPackageManager.ts';

/** In milliseconds. Whoever was heard of since has hardly changed phones. */
const ONE_HOUR = 3_600_000;
/** In milliseconds. Each question stays on the relay, and a phone that comes later answers it, too. */
const HALF_A_DAY = 43_200_000;
/** In one stay: whoever knows a key package of the user could ask under thousands of names. */
const MOST_ANSWERS = 200;

/**
 * Finds new phones of friends who don't know yet that somebody writes to their old one. Only hosted circles keep key packages
 * for everybody; elsewhere the user sends the friend the key package of the phone that the chat is on, and a phone that
 * doesn't have it answers with its own. The question waits on the relay until there is a new phone.
 */
export class NewPhones {
  private readonly answered = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly keyPackages: KeyPackageManager,
    private readonly groups: GroupRecords,
  ) {}

  /** Call it when the user has written to a group: relays learn then anyway that they write to the others. */
  lookFor(group: GroupDBISAR): void {
    if (group.isDirectMessage && group.otherPhone && !this.circle.isHosted)
      this.circle.work.start('Looking for a new phone', this.ask(group));
  }

  /** Takes the question of somebody who has written to the user. */
  async answer(question: Event): Promise<void> {
    const { circle, keyPackages } = this;
    const { pubkey } = question;
    const [known] = Nip104.decodeMembersKeyPackages(question);
    // The user has signed it for people who share a group with them. Strangers get no answer.
    const isOwn = known?.pubkey === circle.signer.publicKey;
    if (!isOwn || !(await circle.needs.nostr.isValid(known)) || !(await this.isForGroups(known)))
      return trace('dropped', question, 'its sender has no key package of the user');
    if (await keyPackages.store.isInEngine(known.content)) return;
    // A new phone reads at once what a friend has asked in a year.
    if (this.answered.has(pubkey) || this.answered.size >= MOST_ANSWERS) return;
    this.answered.add(pubkey);
    circle.work.start('Telling a friend of this phone', this.tell(pubkey));
  }

  /** Relays have for everybody what else the user has signed, key packages of other apps included. */
  private async isForGroups(event: Event): Promise<boolean> {
    const { client } = await this.keyPackages.read(event);
    return event.kind === KEY_PACKAGE && client === CLIENT;
  }

  private async ask(group: GroupDBISAR): Promise<void> {
    const { askedTime, heardTime, otherPhone, privateGroupId } = group;
    const { needs, signer } = this.circle;
    const now = Date.now();
    // The clock of this device may have been years ahead.
    if (Math.abs(now - askedTime) < HALF_A_DAY) return;
    const receiver = otherPubkey(group, signer.publicKey);
    const records = await this.keyPackages.store.getAvailableLocalKeyPackages(receiver);
    // A group may have brought the key package of their new phone.
    const isNewer = records.some(({ createTime }) => createTime * 1000 > heardTime);
    if (heardTime > now - ONE_HOUR && !isNewer) return;
    const known = records.find((one) => one.encodedKeyPackage === otherPhone && one.event);
    if (!known) return;
    this.groups.syncGroupToDB(privateGroupId, { askedTime: now });
    const event = Event.fromJson(parseJson(known.event));
    const question = Nip104.encodeMembersKeyPackages([event], signer);
    await this.send(await Nip17.encode(question, this.wrappingFor(receiver), signer, needs.nostr));
  }

  /** The answer is signed, so the friend's phone can pass it on to groups. */
  private async tell(friend: string): Promise<void> {
    const answer = await this.keyPackages.getKeyPackageEventForGroup();
    await this.send(await this.circle.needs.nostr.wrapEvent(answer, this.wrappingFor(friend)));
  }

  /** Some relays delete what is older than a day, and refuse what is from the future. */
  private wrappingFor(receiver: string): Wrapping {
    return { receiver, createdAt: currentUnixTimestampSeconds() - LARGEST_CLOCK_FAULT };
  }

  private async send(wrap: Event): Promise<void> {
    const { connect, relay } = this.circle;
    expectSuccess(await connect.sendEvent(wrap, { toRelays: [relay] }));
  }
}

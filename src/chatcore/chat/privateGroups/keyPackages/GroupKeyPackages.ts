import { parseJson } from '../../../../nostr/checked.ts';
import { MEMBERS_KEY_PACKAGES, Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { Event } from '../../../../nostr/Event.ts';
import { trace } from '../../../../nostr/trace.ts';
import { isUnreadable } from '../../../../nostr/Unreadable.ts';
import { messageOf } from '../../../../platform/messageOf.ts';
import type { Write } from '../../../../platform/SqlStore.ts';
import type { OpenCircle } from '../../../circle/OpenCircle.ts';
import { adminsOf, type GroupDBISAR } from '../GroupDBISAR.ts';
import type { HandledEvents } from '../GroupParts.ts';
import type { KeyPackageDBISAR } from './KeyPackageDBISAR.ts';
import type { KeyPackageManager } from './KeyPackageManager.ts';

/** How many are passed on in one event: relays take 64 kilobytes. */
const MOST_TOGETHER = 15;
/** In letters. Most have 1,200, and with a few long ones a relay would refuse all that goes together. */
const LONGEST_PASSED_ON = 2500;

/**
 * Key packages that go through a group, so that its members can write to each other alone. Everybody sends theirs once, on
 * coming in. Whoever comes later can't read that, and some may not have come in yet: so an admin who invites people passes
 * on what others have signed.
 */
export class GroupKeyPackages {
  constructor(
    private readonly circle: OpenCircle,
    private readonly keyPackages: KeyPackageManager,
  ) {}

  /** Returns what the user sends to a group on coming in, or after inviting people. */
  async eventsFor(group: GroupDBISAR): Promise<Event[]> {
    const { signer } = this.circle;
    const events = [await this.keyPackages.getKeyPackageEventForGroup()];
    if (group.isDirectMessage || !adminsOf(group).includes(signer.publicKey)) return events;
    const signed: Event[] = [];
    for (const member of group.members.filter((one) => one !== signer.publicKey)) {
      const records = await this.keyPackages.store.getAvailableLocalKeyPackages(member);
      const known = records.find(({ event }) => event && event.length <= LONGEST_PASSED_ON);
      if (known) signed.push(Event.fromJson(parseJson(known.event)));
    }
    for (let i = 0; i < signed.length; i += MOST_TOGETHER)
      events.push(Nip104.encodeMembersKeyPackages(signed.slice(i, i + MOST_TOGETHER), signer));
    return events;
  }

  /** Takes what has come together. */
  async read(received: Event[], group: GroupDBISAR): Promise<HandledEvents> {
    const { signer, work } = this.circle;
    const { store } = this.keyPackages;
    const others = group.members.filter((member) => member !== signer.publicKey);
    const signed = await Promise.all(received.map((event) => this.open(event, others)));
    const newest = newestOf(signed.flat());
    const isFromGroup = !group.isDirectMessage;
    const writes: Write[] = [];
    let last: KeyPackageDBISAR | undefined;
    for (const event of newest) {
      try {
        const keyPackage = await this.keyPackages.read(event);
        const { saved, write } = await store.prepare({ ...keyPackage, isFromGroup });
        writes.push(write);
        last = saved;
      } catch (error) {
        if (!isUnreadable(error)) throw error;
        trace('dropped', event, messageOf(error));
      }
    }
    return {
      writes,
      tell() {
        if (last) store.newest.value = last;
        const makingRoom = Promise.all(newest.map(({ pubkey }) => store.makeRoom(pubkey)));
        work.start('Deleting old key packages', makingRoom);
      },
    };
  }

  /** Returns the signed key packages of these people in an event: one, or those that somebody passes on. */
  private async open(event: Event, people: string[]): Promise<Event[]> {
    const isTheirs = ({ pubkey }: Event) => people.includes(pubkey);
    if (event.kind !== MEMBERS_KEY_PACKAGES) return event.sig && isTheirs(event) ? [event] : [];
    try {
      const together = Nip104.decodeMembersKeyPackages(event).filter(isTheirs);
      // To check all of a large group, or more than anybody sends together, would take a slow phone seconds.
      const passedOn = await this.keyPackages.store.findNew(together.slice(0, MOST_TOGETHER));
      const { isValid } = this.circle.needs.nostr;
      const checks = await Promise.all(passedOn.map((one) => isValid(one)));
      return passedOn.filter((_, i) => checks[i]);
    } catch (error) {
      if (!isUnreadable(error)) throw error;
      trace('dropped', event, messageOf(error));
      return [];
    }
  }
}

/** Returns the newest event of each author. */
function newestOf(events: Event[]): Event[] {
  const inOrder = events.toSorted((one, other) => one.createdAt - other.createdAt);
  return [...new Map(inOrder.map((event) => [event.pubkey, event])).values()];
}

import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import type { Event } from '../../nostr/Event.ts';
import type { Filter } from '../../nostr/Filter.ts';
import type { OKEvent } from '../../nostr/OKEvent.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import { fetchEvents } from '../common/network/askRelays.ts';
import { publicRelays } from '../common/network/RelayKind.ts';
import { Turns } from '../common/thread/Turns.ts';
import type { Account } from './Account.ts';
import type { TimeField } from './userUpdates.ts';

interface OwnList {
  kind: number;
  /** For kinds of which a user has several lists. */
  name?: string;
  /** The field of the user's record that has the time of the newest list. */
  dated: TimeField;
}

/**
 * The lists that the signed-in user publishes. The user's other apps write them, too, and a new list replaces the last one.
 * So the last one is read first.
 */
export class OwnLists {
  private readonly turns = new Turns();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  /**
   * Waits for the circle's relay, then publishes a new list. `make` gets the newest one, if there is any, and the time for
   * the next one. The list goes only to relays that have answered what they know: if none has, nothing is published.
   */
  publish(
    { kind, name, dated }: OwnList,
    make: (createdAt: number, newest: Event | undefined) => Promise<Event>,
  ): Promise<OKEvent> {
    return this.turns.run(`${kind}`, async () => {
      const { account, circle } = this;
      await circle.connect.waitForRelayConnection({ relay: circle.relay });
      const filter = {
        kinds: [kind],
        authors: [account.currentPubKey],
        ...(name && { '#d': [name] }),
      };
      const { newest, toRelays } = await this.readNewest(filter);
      if (!toRelays.length)
        return { eventId: '', status: false, message: 'no relays connected', isUnanswered: true };
      if (newest) await account.profile.handleEvent(newest);
      // Of two lists from the same second, a relay may keep the old one.
      const after = Math.max(newest?.createdAt ?? 0, account.me[dated]) + 1;
      const event = await make(Math.max(currentUnixTimestampSeconds(), after), newest);
      const result = await circle.connect.sendEvent(event, { toRelays });
      if (result.status) await account.syncMe({ [dated]: event.createdAt });
      return result;
    });
  }

  private async readNewest(
    filter: Filter,
  ): Promise<{ newest: Event | undefined; toRelays: string[] }> {
    const { connect } = this.circle;
    const toRelays: string[] = [];
    const ask = async (relay: string) => {
      const events = await fetchEvents(connect, filter, [relay]);
      toRelays.push(relay);
      return events;
    };
    const answers = await Promise.all(
      connect.relays(publicRelays).map((relay) => ask(relay).catch(() => [])),
    );
    const [newest] = answers.flat().sort((one, other) => other.createdAt - one.createdAt);
    return { newest, toRelays };
  }
}

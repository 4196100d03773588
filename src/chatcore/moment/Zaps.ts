import type { Event } from '../../nostr/Event.ts';
import { trace } from '../../nostr/trace.ts';
import type { Account } from '../account/Account.ts';
import { NostrWalletConnection } from '../account/NostrWalletConnection.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import type { Feed } from '../common/network/Feed.ts';
import { RelayKind, receivingRelays } from '../common/network/RelayKind.ts';
import type { Moment } from './Moment.ts';

const ONE_HOUR = 3600;
const ONE_DAY = 24 * ONE_HOUR;
/** How many notes and reactions that name the user come by themselves: there may be thousands. Payments come all. */
const NEWEST = 200;

const [NOTE, REPOST, REACTION, ZAP] = [1, 6, 7, 9735];

/** What people write to the user in public, and money that goes to them or comes from them. */
export class Zaps {
  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly moment: Moment,
  ) {}

  async init(): Promise<void> {
    this.circle.work.start('Connecting the wallet', this.updateNWC());
    this.follow({ kinds: [NOTE, REPOST, REACTION], by: '#p', newest: NEWEST });
    this.follow({ kinds: [ZAP], by: '#p' });
    this.follow({ name: 'paid', kinds: [ZAP], by: '#P' });
  }

  /** Remembers the wallet, if one is given, and connects the one that the user has. */
  async updateNWC(uri = this.account.me.nwcURI): Promise<NostrWalletConnection | undefined> {
    const wallet = NostrWalletConnection.fromURI(uri);
    if (uri !== this.account.me.nwcURI) await this.account.syncMe({ nwcURI: uri });
    const { connect, work } = this.circle;
    for (const relay of wallet?.relays ?? [])
      work.start('Connecting to the wallet', connect.connect(relay, RelayKind.nwc));
    return wallet;
  }

  private follow(feed: Pick<Feed, 'name' | 'kinds' | 'by' | 'newest'>): void {
    this.circle.catchUp.follow({
      ...feed,
      sources: () => [this.circle.signer.publicKey],
      relayKinds: receivingRelays,
      overlap: { entering: ONE_DAY, returning: ONE_HOUR },
      receive: async (events) => {
        await Promise.all(events.map((event) => this.receive(event)));
      },
    });
  }

  private async receive(event: Event): Promise<void> {
    if (this.account.blockList.inBlockList(event.pubkey))
      return trace('dropped', event, 'its author is blocked');
    if (event.kind === NOTE) await this.moment.handleNoteEvent(event);
    if (event.kind === REPOST) await this.moment.handleRepostsEvent(event);
    if (event.kind === REACTION) await this.moment.handleReactionEvent(event);
    if (event.kind === ZAP) await this.moment.handleZapRecordEvent(event);
  }
}

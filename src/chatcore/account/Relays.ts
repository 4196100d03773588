import type { OpenCircle } from '../circle/OpenCircle.ts';
import { newRecord } from '../common/database/recordType.ts';
import { notInFuture } from '../common/network/notInFuture.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import type { Account } from './Account.ts';
import { RelayDBISAR } from './RelayDBISAR.ts';

/** The relays that the signed-in user has chosen, and how far events of each have been taken. */
export class Relays {
  private readonly records = new Map<string, RelayDBISAR>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    account.whenMineChanges(['dmRelayList'], () => this.connectDMRelays());
    const lists = ['inboxRelayList', 'outboxRelayList'] as const;
    account.whenMineChanges(lists, () => this.connectInboxOutboxRelays());
  }

  async init(): Promise<void> {
    const relays = await this.circle.database.find(RelayDBISAR);
    for (const relay of relays) this.records.set(relay.url, relay);
  }

  /** 0 for a relay that is not known. */
  getFriendRequestUntil(relay: string): number {
    return notInFuture(this.records.get(relay)?.friendRequestUntil ?? 0);
  }

  /** Until `syncRelaysToDB` it is kept in memory only. */
  setFriendRequestUntil(time: number, relay: string): void {
    const until = Math.max(this.getFriendRequestUntil(relay), notInFuture(time));
    const record = newRecord(RelayDBISAR, { url: relay, friendRequestUntil: until });
    this.records.set(relay, record);
  }

  syncRelaysToDB(relay: string): void {
    const record = this.records.get(relay);
    if (record) this.circle.database.saveToDB(RelayDBISAR, record);
  }

  private connectDMRelays(): void {
    this.connectOnly(this.account.me.dmRelayList, [RelayKind.dm]);
  }

  private connectInboxOutboxRelays(): void {
    const { inboxRelayList, outboxRelayList } = this.account.me;
    const wanted = [...inboxRelayList, ...outboxRelayList];
    this.connectOnly(wanted, [RelayKind.inbox, RelayKind.outbox]);
  }

  /** All other relays lose these roles. */
  private connectOnly(wanted: readonly string[], relayKinds: RelayKind[]): void {
    const { connect, work } = this.circle;
    for (const relayKind of relayKinds) {
      const connected = [...connect.webSockets].filter(([, socket]) =>
        socket.relayKinds.includes(relayKind),
      );
      const dropped = connected.map(([relay]) => relay).filter((relay) => !wanted.includes(relay));
      connect.closeConnects(dropped, relayKind);
      work.start('Connecting', connect.connectRelays([...wanted], relayKind));
    }
  }
}

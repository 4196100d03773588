import type { OpenCircle } from '../circle/OpenCircle.ts';
import { RelayKind } from '../common/network/RelayKind.ts';
import type { Account } from './Account.ts';

/** The relays that the signed-in user has chosen. */
export class Relays {
  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {
    account.whenMineChanges(['dmRelayList'], () => this.connectDMRelays());
    const lists = ['inboxRelayList', 'outboxRelayList'] as const;
    account.whenMineChanges(lists, () => this.connectInboxOutboxRelays());
  }

  private connectDMRelays(): void {
    this.connectOnly(this.account.me.dmRelayList, [RelayKind.dm]);
  }

  private connectInboxOutboxRelays(): void {
    const { inboxRelayList, outboxRelayList } = this.account.me;
    const wanted = [...inboxRelayList, ...outboxRelayList];
    this.connectOnly(wanted, [RelayKind.inbox, RelayKind.outbox]);
  }

  /** Connects to these relays, and takes their roles from all others. */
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

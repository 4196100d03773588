import type { Account } from '../../chatcore/account/Account.ts';
import type { Channels } from '../../chatcore/chat/channels/Channels.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import type { Groups } from '../../chatcore/chat/privateGroups/Groups.ts';
import type { RelayGroup } from '../../chatcore/chat/relayGroups/RelayGroup.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Finds who stands behind the keys in rows, texts and notices: in the core, or in the chats of the last start. */
export interface Names {
  readonly account: Pick<
    Account,
    'currentPubKey' | 'getUserNotifier' | 'getUserInfo' | 'getUserInfos'
  >;
  readonly groups: Pick<Groups, 'getPrivateGroupNotifier' | 'getAllGroupMembers'>;
  readonly channels: Pick<Channels, 'getChannelNotifier'>;
  readonly relayGroups: Pick<RelayGroup, 'getRelayGroupNotifier'>;
  /** The chat with everybody nearby. */
  readonly globalChat: ValueNotifier<GroupDBISAR>;
}

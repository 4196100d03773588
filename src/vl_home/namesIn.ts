import { newUser } from '../chatcore/account/UserDBISAR.ts';
import { newChannel } from '../chatcore/chat/channels/ChannelDBISAR.ts';
import { GLOBAL } from '../chatcore/chat/mesh/globalChat.ts';
import { newGroup } from '../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { newRelayGroup } from '../chatcore/chat/relayGroups/RelayGroupDBISAR.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import type { ShownChats } from '../vl_common/hub/LastChats.ts';
import type { Names } from '../vl_common/hub/Names.ts';

/** Returns the names for the rows of the last start, in the same form as the core will have them. */
export function namesIn({ owner, users, groups, channels, relayGroups }: ShownChats): Names {
  const getUserNotifier = notifiers((pubKey) => ({ ...newUser(pubKey), ...users[pubKey] }));
  const getUserInfo = async (pubKey: string) => getUserNotifier(pubKey).value;
  const getPrivateGroupNotifier = notifiers((privateGroupId) =>
    newGroup({ privateGroupId, ...groups[privateGroupId] }),
  );
  const infosOf = (pubKeys: readonly string[]) => pubKeys.map((one) => getUserNotifier(one).value);
  return {
    account: {
      currentPubKey: owner,
      getUserNotifier,
      getUserInfo,
      getUserInfos: async (pubKeys) => new Map(infosOf(pubKeys).map((user) => [user.pubKey, user])),
    },
    groups: {
      getPrivateGroupNotifier,
      getAllGroupMembers: async (groupId) => infosOf(groups[groupId]?.members ?? []),
    },
    channels: {
      getChannelNotifier: notifiers((channelId) =>
        newChannel({ channelId, ...channels[channelId] }),
      ),
    },
    relayGroups: {
      getRelayGroupNotifier: notifiers((groupId) =>
        newRelayGroup({ groupId, relay: '', ...relayGroups[groupId] }),
      ),
    },
    globalChat: getPrivateGroupNotifier(GLOBAL),
  };
}

/** Returns the same notifier each time for the same id, as screens expect that follow it. */
function notifiers<Value>(make: (id: string) => Value): (id: string) => ValueNotifier<Value> {
  const known = new Map<string, ValueNotifier<Value>>();
  return (id) => {
    const notifier = known.get(id) ?? new ValueNotifier(make(id));
    known.set(id, notifier);
    return notifier;
  };
}

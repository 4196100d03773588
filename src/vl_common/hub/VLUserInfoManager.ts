import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { AppCallBacks } from '../../chatcore/CoreCallBacks.ts';
import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { ConnectStatusListener } from '../../chatcore/common/network/Connect.ts';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { LoginState } from '../login/LoginState.ts';
import type { VLChatBinding } from './VLChatBinding.ts';

/** Connects the core with the hub, whatever circle it runs for. */
export class VLUserInfoManager {
  constructor(private readonly hub: VLChatBinding) {}

  addChatCallBack(): AppCallBacks {
    const { tell } = this.hub;
    const received = (message: MessageDBISAR) => tell('didReceiveMessageCallback', message);
    const chatMessageUpdateCallBack: AppCallBacks['groups']['groupMessageUpdateCallBack'] = (
      message,
      replacedId,
    ) => tell('didChatMessageUpdateCallBack', message, replacedId);
    return {
      calls: { callSignalCallBack: (signal) => tell('didCallSignalCallBack', signal) },
      contacts: {
        privateChatMessageCallBack: received,
        secretChatMessageCallBack: received,
        chatMessageUpdateCallBack,
        contactUpdatedCallBack: () => tell('didContactUpdatedCallBack'),
        offlinePrivateMessageFinishCallBack: () => tell('didOfflinePrivateMessageFinishCallBack'),
      },
      groups: {
        groupMessageCallBack: received,
        groupMessageUpdateCallBack: chatMessageUpdateCallBack,
        myGroupsUpdatedCallBack: () => tell('didGroupsUpdatedCallBack'),
        groupsCaughtUpCallBack: () => this.hub.lookAgain(),
        groupEndedCallBack: (group, endedBy) => tell('didGroupEnd', group, endedBy),
        groupDeletedCallBack: (chatId) => tell('deleteSessionCallback', [chatId]),
      },
      messages: {
        actionsCallBack: (message) => tell('didMessageActionsCallBack', message),
        deleteCallBack: (messages) => tell('didMessageDeleteCallBack', messages),
      },
      publicChats: { publicMessageCallBack: received },
    };
  }

  /** Shows the connection to the circle that the user is in, or enters. Outside of circles it counts as open. */
  followCircleRelay(state: ValueNotifier<LoginState>): void {
    let leave = () => {};
    state.subscribe(() => {
      leave();
      leave = this.follow(state.value);
    });
  }

  /** Returns the function that ends it. */
  private follow({ circle, core }: LoginState): () => void {
    if (core) return core.circle.hasRelay ? this.followRelay(core) : this.followRadio(core);
    this.hub.circleRelayStatus.value = circle ? ConnectStatus.connecting : ConnectStatus.open;
    return () => {};
  }

  private followRelay({ circle, groups }: ChatCoreManager): () => void {
    const { connect, relay } = circle;
    const { circleRelayStatus, isLate } = this.hub;
    circleRelayStatus.value = connect.webSockets.get(relay)?.status ?? ConnectStatus.connecting;
    const listener: ConnectStatusListener = (changed, status) => {
      if (changed === relay) circleRelayStatus.value = status;
    };
    connect.addConnectStatusListener(listener);
    const leaveGroups = groups.isLate.subscribe(() => {
      isLate.value = groups.isLate.value;
    });
    return () => {
      connect.removeConnectStatusListener(listener);
      leaveGroups();
      isLate.value = false;
    };
  }

  /** Shows the state of the radio, in the place of a relay's. */
  private followRadio({ mesh }: ChatCoreManager): () => void {
    const show = () => {
      this.hub.circleRelayStatus.value = mesh?.status.value ?? ConnectStatus.closed;
    };
    show();
    return mesh?.status.subscribe(show) ?? (() => {});
  }
}

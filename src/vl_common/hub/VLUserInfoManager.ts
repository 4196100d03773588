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
        groupDeletedCallBack: (chatId) => tell('deleteSessionCallback', [chatId]),
      },
      messages: {
        actionsCallBack: (message) => tell('didMessageActionsCallBack', message),
        deleteCallBack: (messages) => tell('didMessageDeleteCallBack', messages),
      },
      publicChats: { publicMessageCallBack: received },
    };
  }

  /** Shows the connection to whatever circle the user is in, or on the way to. Outside of circles nothing is missing. */
  followCircleRelay(state: ValueNotifier<LoginState>): void {
    const { circleRelayStatus } = this.hub;
    let leave = () => {};
    state.subscribe(() => {
      leave();
      const { circle: next, core } = state.value;
      if (core && !core.circle.hasRelay) {
        leave = this.followRadio(core);
        return;
      }
      const circle = core?.circle;
      const socket = circle?.connect.webSockets.get(circle.relay);
      circleRelayStatus.value =
        socket?.status ?? (next ? ConnectStatus.connecting : ConnectStatus.open);
      if (!circle) return;
      const { connect, relay } = circle;
      const listener: ConnectStatusListener = (changed, status) => {
        if (changed === relay) circleRelayStatus.value = status;
      };
      connect.addConnectStatusListener(listener);
      leave = () => connect.removeConnectStatusListener(listener);
    });
  }

  /** In the place of a relay. */
  private followRadio({ mesh }: ChatCoreManager): () => void {
    const show = () => {
      this.hub.circleRelayStatus.value = mesh?.status.value ?? ConnectStatus.closed;
    };
    show();
    return mesh?.status.subscribe(show) ?? (() => {});
  }
}

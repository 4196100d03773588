import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { ChannelLink } from '../../chatcore/chat/channels/decodeChannel.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { isSameRelay, plainRelay, withoutSlash } from '../../chatcore/circle/relayUrls.ts';
import { isRelayUrl } from '../../chatcore/common/network/isRelayUrl.ts';
import { receivingRelays } from '../../chatcore/common/network/RelayKind.ts';
import { Failure } from '../../platform/Failure.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../component/overlay/VLLoading.ts';
import { getDefaultSession } from '../hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../VLApp.ts';

/** Adds a channel to the user's chats and opens it. Fails when no relay has it, or none answers. */
export async function openChannel(
  { channelId, relays }: ChannelLink,
  app: VLApp,
  core: ChatCoreManager,
): Promise<void> {
  const { channels } = core;
  const during = (finding: Promise<boolean>) => VLLoading.during(app.overlays, () => finding);
  if (channels.isMine(channelId) || (await during(channels.find(channelId)))) {
    channels.add(channelId);
  } else {
    const asked = core.circle.connect.relays(receivingRelays);
    const relay = relays.map(withoutSlash).find((one) => isRelayUrl(one) && !isAmong(one, asked));
    if (!relay) throw new Failure('NoChannelError', 'The channel is not here');
    if (!(await mayConnect(relay, app))) return;
    if (!(await during(channels.findOn(relay, channelId))))
      throw new Failure('NoChannelError', `The channel is not on ${relay}`);
    channels.add(channelId, relay);
  }
  await showChannel(channelId, app, core);
}

function isAmong(relay: string, relays: readonly string[]): boolean {
  return relays.some((one) => isSameRelay(one, relay));
}

/** Asks whether to connect to the channel's relay, since it learns the user's network address. */
function mayConnect(relay: string, { localized, overlays }: VLApp): Promise<boolean> {
  const { text } = localized;
  return KnAlertDialog.confirm(overlays, {
    content: text('vl_common.channel_on_other_relay', { relay: plainRelay(relay) }),
    confirmText: text('vl_common.confirm'),
  });
}

async function showChannel(channelId: string, app: VLApp, core: ChatCoreManager): Promise<void> {
  const { sessions } = app.client.hub;
  const { currentPubKey } = core.account;
  const session = {
    ...getDefaultSession(ChatType.channel, channelId, currentPubKey),
    groupId: channelId,
    lastActivityTime: Date.now(),
  };
  await sessions?.addSession(session);
  const row = await sessions?.getSessionModel(channelId);
  await app.modules.module('vl_chat')?.ChatMessagePage(row ?? session);
}

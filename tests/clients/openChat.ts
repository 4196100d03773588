import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { otherPubkey } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { ChatGeneralHandler } from '../../src/vl_chat/handler/ChatGeneralHandler.ts';
import { keyOfSession } from '../../src/vl_chat/manager/ChatTypeKey.ts';
import { Overlays } from '../../src/vl_common/component/overlay/Overlays.ts';
import { sessionOfGroup } from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { VLNavigator } from '../../src/vl_common/navigator/VLNavigator.ts';
import type { FeatureModules } from '../../src/vl_common/utils/FeatureModules.ts';
import { Localized } from '../../src/vl_localizable/Localized.ts';
import { VLModuleService } from '../../src/vl_module_service/VLModuleService.ts';
import { ThemeManager } from '../../src/vl_theme/ThemeManager.ts';
import type { Person } from './Person.ts';

/** What the page of this conversation works with, without its screen. */
export async function openChat(
  { client, core }: Person,
  group: GroupDBISAR,
  anchorMsgId?: string,
): Promise<ChatGeneralHandler> {
  const me = core.account.currentPubKey;
  const session = sessionOfGroup(group, otherPubkey(group, me), me);
  const key = keyOfSession(session);
  if (!key) throw new Error('There is no such conversation');
  const overlays = new Overlays();
  const localized = new Localized(client.cache, { paths: [], load: async () => ({}) }, 'en');
  const app = {
    client,
    overlays,
    localized,
    navigator: new VLNavigator(overlays),
    themeManager: new ThemeManager(client.cache),
    modules: new VLModuleService<FeatureModules>(localized),
  };
  const chat = new ChatGeneralHandler(app, core, session, key, anchorMsgId);
  await chat.initializeMessage();
  return chat;
}

/** Newest first. */
export function textsIn({ dataController }: ChatGeneralHandler): string[] {
  return dataController.loaded.value.messages.flatMap((message) =>
    message.type === 'text' ? [message.text] : [],
  );
}

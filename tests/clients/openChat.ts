import { type Notice, noticeContent } from '../../src/chatcore/chat/messages/noticeContent.ts';
import type { GroupDBISAR } from '../../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { followChats } from '../../src/vl_chat/followChats.ts';
import { ChatGeneralHandler } from '../../src/vl_chat/handler/ChatGeneralHandler.ts';
import { Overlays } from '../../src/vl_common/component/overlay/Overlays.ts';
import type { FeatureModules } from '../../src/vl_common/FeatureModules.ts';
import { sessionOfGroup } from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { VLNavigator } from '../../src/vl_common/navigator/VLNavigator.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';
import { keepSessions } from '../../src/vl_home/keepSessions.ts';
import { Localized } from '../../src/vl_localizable/Localized.ts';
import { VLModuleService } from '../../src/vl_module_service/VLModuleService.ts';
import { ThemeManager } from '../../src/vl_theme/ThemeManager.ts';
import type { Person } from './Person.ts';

/** What controllers of screens work with. */
export function appOf({ client }: Person): VLApp {
  const overlays = new Overlays();
  const localized = new Localized(client.cache, { paths: [], load: async () => ({}) }, 'en');
  return {
    client,
    overlays,
    localized,
    navigator: new VLNavigator(overlays),
    themeManager: new ThemeManager(client.cache),
    modules: new VLModuleService<FeatureModules>(localized),
  };
}

/** The rows of the chats, and their drafts, in every circle that this person enters from now on. */
export function keepChats(person: Person): void {
  const app = appOf(person);
  keepSessions(app);
  followChats(app);
}

/** What the page of this conversation works with, without its screen. */
export async function openChat(
  person: Person,
  group: GroupDBISAR,
  anchorMsgId?: string,
): Promise<ChatGeneralHandler> {
  const { client, core } = person;
  const me = core.account.currentPubKey;
  const row = await client.hub.sessions?.getSessionModel(group.privateGroupId);
  const session = row ?? sessionOfGroup(group, me);
  const chat = ChatGeneralHandler.open({ app: appOf(person), core, session, anchorMsgId });
  await chat.initializeMessage();
  return chat;
}

/** What the app itself says in the chat, newest first. */
export function noticesIn({ dataController }: ChatGeneralHandler): (Notice | undefined)[] {
  return dataController.loaded.value.messages.flatMap((message) =>
    message.type === 'system' ? [noticeContent.read(String(message.metadata.text))] : [],
  );
}

/** Newest first. */
export function textsIn({ dataController }: ChatGeneralHandler): string[] {
  return dataController.loaded.value.messages.flatMap((message) =>
    message.type === 'text' ? [message.text] : [],
  );
}

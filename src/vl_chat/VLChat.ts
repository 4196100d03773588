import type { FeatureModules } from '../vl_common/utils/FeatureModules.ts';
import type { VLApp } from '../vl_common/utils/VLApp.ts';
import { sessionMessageText } from './message/messagePreviewText.ts';
import { ChatMessagePage } from './session/ChatMessagePage.tsx';

/** Conversations, and what they offer to the other modules. */
export const VLChat = {
  async setup(app: VLApp): Promise<void> {
    const { client, localized, modules } = app;
    client.hub.sessionMessageTextBuilder = (message) => sessionMessageText(message, localized.text);
    const module: FeatureModules['vl_chat'] = {
      ChatMessagePage: (session, options) => ChatMessagePage.open(app, session, options),
    };
    await modules.registerFeatureModule('vl_chat', module);
    await localized.registerLocale('vl_chat_ui');
  },
};

import type { VLApp } from '../vl_common/utils/VLApp.ts';

/** What the feature modules offer to each other. Each is loaded when somebody first calls it. */
export async function registerModules(app: VLApp): Promise<void> {
  const { localized, modules, navigator } = app;
  await Promise.all([
    modules.registerFeatureModule('vl_login', {
      async joinCircle() {
        const { CircleSelectionPage } = await import('../vl_login/CircleSelectionPage.tsx');
        await navigator.pushPage(<CircleSelectionPage />, 'present');
      },
    }),
    modules.registerFeatureModule('vl_chat', {
      async ChatMessagePage(session, options) {
        const { ChatMessagePage } = await import('../vl_chat/session/ChatMessagePage.tsx');
        await ChatMessagePage.open(app, session, options);
      },
    }),
    localized.registerLocale('vl_chat_ui'),
  ]);
}

import { Suspense } from 'react';
import { throughGaps } from '../platform/throughGaps.ts';
import { loadForTap } from '../vl_common/page/loadForTap.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { Launching } from './Launching.tsx';
import { loadConversation } from './loadConversation.ts';
import { loadedLater } from './loadedLater.tsx';

const SettingSlider = loadedLater(
  async () => (await import('../vl_usercenter/SettingSlider.tsx')).SettingSlider,
);

/** What the feature modules offer to each other. Each is loaded when somebody first calls it. */
export async function registerModules(app: VLApp): Promise<void> {
  const { localized, modules, navigator } = app;
  await Promise.all([
    modules.registerFeatureModule('vl_login', {
      async joinCircle() {
        const loaded = await loadForTap(app, () => import('../vl_login/enterCircle.tsx'));
        await loaded?.enterCircle(app, 'fullscreenDialog');
      },
    }),
    modules.registerFeatureModule('vl_chat', {
      async ChatMessagePage(session, options) {
        const loaded = await loadForTap(app, loadConversation);
        await loaded?.ChatMessagePage.open(app, session, options);
      },
      async prepareChat(session) {
        const { ChatMessagePage } = await loadConversation();
        ChatMessagePage.prepare(app, session);
      },
      async ContactUserInfoPage(user) {
        // Whoever has followed an invitation has no button for another attempt.
        const load = () => throughGaps(() => import('../vl_chat/contacts/ContactUserInfoPage.tsx'));
        const loaded = await loadForTap(app, load);
        if (loaded) await navigator.pushPage(<loaded.ContactUserInfoPage {...user} />);
      },
      async GroupInfoPage(group) {
        const load = () => import('../vl_chat/groups/GroupInfoPage.tsx');
        const loaded = await loadForTap(app, load);
        if (loaded) await navigator.pushPage(<loaded.GroupInfoPage {...group} />);
      },
      async KnNewMessagePage() {
        const load = () => import('../vl_chat/newChat/KnNewMessagePage.tsx');
        const loaded = await loadForTap(app, load);
        if (loaded) await navigator.pushPage(<loaded.KnNewMessagePage />, 'present');
      },
      async ChatChooseSharePage(shared) {
        const { ChatChooseSharePage } = await import('../vl_chat/share/ChatChooseSharePage.tsx');
        await ChatChooseSharePage.open(app, shared);
      },
      async sendTemplateMessage({ receiverPubkey, ...card }) {
        const { sendTemplateMessage } = await import('../vl_chat/handler/sendToChat.ts');
        await sendTemplateMessage(app, receiverPubkey, card);
      },
      async sendSystemMsg({ chatId, localTextKey }) {
        const { sendSystemMessage } = await import('../vl_chat/handler/sendToChat.ts');
        await sendSystemMessage(app, chatId, localized.text(localTextKey));
      },
      async getTryDecodeNostrScheme(text) {
        const { tryDecodeNostrScheme } = await import('../vl_chat/message/tryDecodeNostrScheme.ts');
        const { core } = app.client.login.state.value;
        return core && tryDecodeNostrScheme(text, core.account);
      },
      async ChatVideoPlayPage({ videoUrl: url }) {
        const { CommonVideoPage } = await import('../vl_common/page/CommonVideoPage.tsx');
        const options = { isLooping: true, hidingDelay: 1000, pauseTitle: 'Toggle Video Src' };
        await CommonVideoPage.show(app, { url }, options);
      },
    }),
    localized.registerLocale('vl_chat_ui'),
    modules.registerFeatureModule('vl_usercenter', {
      settingSliderBuilder: (close) => (
        <Suspense fallback={<Launching />}>
          <SettingSlider close={close} />
        </Suspense>
      ),
      async NicknameSettingsPage() {
        const { NicknameSettingsPage } = await import('../vl_usercenter/profile/profilePages.tsx');
        const title = localized.text('vl_login.profile_setup_title');
        await navigator.pushPage(<NicknameSettingsPage title={title} />);
      },
      async QRCodeDisplayPage(circle) {
        const load = () => import('../vl_usercenter/invite/openQRCodePage.tsx');
        const loaded = await loadForTap(app, load);
        await loaded?.openQRCodePage(app, circle);
      },
      async FileServerPage() {
        const load = () => import('../vl_usercenter/fileServers/FileServerPage.tsx');
        const loaded = await loadForTap(app, load);
        if (loaded) await navigator.pushPage(<loaded.FileServerPage />);
      },
    }),
  ]);
}

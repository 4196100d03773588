import { createRoot } from 'react-dom/client';
import { AppFrame } from '../../src/app/AppFrame.tsx';
import { browserHost } from '../../src/app/browserHost.ts';
import { Client } from '../../src/app/Client.ts';
import { registerModules } from '../../src/app/registerModules.tsx';
import { startInterface } from '../../src/app/startInterface.ts';
import { MessageDBISAR, newMessage } from '../../src/chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../src/chatcore/common/database/recordType.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { ChatDraftISAR } from '../../src/vl_chat/drafts/ChatDraftISAR.ts';
import { followChats } from '../../src/vl_chat/followChats.ts';
import type { FeatureModules } from '../../src/vl_common/FeatureModules.ts';
import { sessionOfGroup } from '../../src/vl_common/hub/ChatSessionModelISAR.ts';
import { NavigatorView } from '../../src/vl_common/navigator/NavigatorView.tsx';
import { AppContext } from '../../src/vl_common/VLApp.ts';
import { keepSessions } from '../../src/vl_home/keepSessions.ts';
import { VLModuleService } from '../../src/vl_module_service/VLModuleService.ts';

export const client = new Client(browserHost(), JSON.parse(import.meta.env.VITE_OPERATOR));
const shown = await startInterface(client.cache);
const app = { client, modules: new VLModuleService<FeatureModules>(shown.localized), ...shown };
await registerModules(app);
keepSessions(app);
followChats(app);
void app.navigator.pushPage('Home', 'noAnimation');
void import('../../src/vl_chat/conversation/ChatMessagePage.tsx');
createRoot(document.getElementById('root') as HTMLElement).render(
  <AppContext value={app}>
    <AppFrame {...shown}>
      <NavigatorView navigator={app.navigator} />
    </AppFrame>
  </AppContext>,
);

function core() {
  const { core } = client.login.state.value;
  if (!core) throw new Error('Not in a circle');
  return core;
}

/** What somebody does without a list of chats. */
const person = {
  async enter(relayUrl: string, name: string): Promise<string> {
    const isBack = await client.login.autoLogin();
    if (!isBack) {
      await client.login.loginWithPrivateKey(generate64RandomHexChars());
      await client.login.joinCircle(relayUrl);
      await core().account.syncMe({ name });
    }
    return client.login.currentPubkey;
  },

  async showCode() {
    const { encodedKeyPackage, pubkey } =
      await core().groups.keyPackages.createPermanentKeyPackage();
    return { encodedKeyPackage, pubkey };
  },

  async scan({ encodedKeyPackage, pubkey }: { encodedKeyPackage: string; pubkey: string }) {
    await core().groups.inviteLinks.handleOneTimeInviteLink(encodedKeyPackage, [], pubkey);
  },

  async startChat(...members: string[]): Promise<string> {
    const admins = [client.login.currentPubkey, ...members];
    const group = await core().groups.createMLSGroup(
      { name: 'Chat', members, admins },
      async () => undefined,
    );
    if (!group) throw new Error('There is no key package');
    return group.privateGroupId;
  },

  async join(privateGroupId: string): Promise<void> {
    const { groups } = core();
    while (!groups.groups.has(privateGroupId))
      await new Promise((resolve) => setTimeout(resolve, 50));
    const { status, message } = await groups.joinGroup(privateGroupId);
    if (!status) throw new Error(message);
  },

  /** The page opens by its name, on the home page. */
  async open(privateGroupId: string, anchorMsgId?: string): Promise<void> {
    await app.navigator.popToRoot();
    const { account, groups } = core();
    const group = groups.getPrivateGroupNotifier(privateGroupId).value;
    const me = account.currentPubKey;
    const row = await client.hub.sessions?.getSessionModel(privateGroupId);
    const session = row ?? sessionOfGroup(group, me);
    void app.modules.module('vl_chat')?.ChatMessagePage(session, { anchorMsgId });
  },

  /** Whether the end of the app would cost this person a draft. */
  hasUnsavedDraft(): boolean {
    return core().circle.database.getBuffers(ChatDraftISAR).length > 0;
  },

  /** What the two have written to each other in the last years. */
  async fill(privateGroupId: string, count: number): Promise<void> {
    const { account, circle, groups } = core();
    const { members } = groups.getPrivateGroupNotifier(privateGroupId).value;
    const now = Math.floor(Date.now() / 1000);
    const messages = Array.from({ length: count }, (_, i) =>
      newMessage({
        messageId: `${i}`.padStart(64, '0'),
        sender: members[i % 2] ?? account.currentPubKey,
        groupId: privateGroupId,
        content: `Message ${i}`,
        decryptContent: `Message ${i}${' and so on'.repeat(i % 9)}`,
        createTime: now - (count - i) * 60,
        chatType: 1,
      }),
    );
    while (messages.length)
      await circle.database.write(put(MessageDBISAR, ...messages.splice(0, 500)));
  },

  /** As if the relay wanted nothing more from this person. */
  refuseNext(): void {
    const { connect } = core().circle;
    const { sendEvent } = connect;
    connect.sendEvent = async ({ id }) => {
      connect.sendEvent = sendEvent;
      return { eventId: id, status: false, message: 'blocked: too loud' };
    };
  },

  /** So many new ones in one go. */
  async arrive(privateGroupId: string, count: number): Promise<void> {
    const { circle } = core();
    const messages = Array.from({ length: count }, (_, i) =>
      newMessage({
        messageId: `arrived ${i}`,
        sender: 'b0'.repeat(32),
        groupId: privateGroupId,
        decryptContent: `Arrived ${i} ${'and so on '.repeat(i % 9)}`,
        createTime: Math.floor(Date.now() / 1000),
        chatType: 1,
      }),
    );
    await circle.database.write(put(MessageDBISAR, ...messages));
    for (const message of messages) client.callBacks.groups.groupMessageCallBack(message);
  },

  app,
};

export type ChatPerson = typeof person;

Object.assign(globalThis, { person });

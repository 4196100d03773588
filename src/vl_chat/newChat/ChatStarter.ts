import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { KeyPackageError } from '../../chatcore/chat/privateGroups/keyPackages/KeyPackageError.ts';
import type { KeyPackageSelection } from '../../chatcore/chat/privateGroups/keyPackages/MemberKeyPackages.ts';
import type { NewGroup } from '../../chatcore/chat/privateGroups/membership/MLSPrivateGroups.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import type { OpenChatOptions } from '../../vl_common/FeatureModules.ts';
import {
  type ChatSessionModelISAR,
  getDefaultSession,
  isSelfChat,
  sessionOfGroup,
} from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { isReadOnly } from '../../vl_common/hub/chatKinds.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { getPublicName, getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { namePeople } from '../../vl_common/utils/namePeople.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { describeRefused } from './describeRefused.ts';
import { KeyPackageSelectionDialog } from './KeyPackageSelectionDialog.tsx';

/** Starts chats with one person, several, or oneself. Each is a group, and opens, or people read why there is none. */
export class ChatStarter {
  constructor(
    private readonly app: VLApp,
    private readonly core: ChatCoreManager,
  ) {}

  /** Opens the chat with somebody. Begins a new one if there is none, or if they have given a new link since. */
  async createSecretChatWithConfirmation(user: UserDBISAR): Promise<void> {
    if (!this.core.circle.hasRelay) return this.openMeshChat(user.pubKey);
    const group = await this.findOrCreate(user);
    if (group) await this.open(group, true);
  }

  /** Returns the chat with somebody, or a new one, if the user wants to begin it. */
  async findOrCreate(user: UserDBISAR): Promise<GroupDBISAR | undefined> {
    const { chatsOfTwo } = this.core.groups;
    const find = () => chatsOfTwo.find(user.pubKey);
    const known = await VLLoading.during(this.app.overlays, find);
    if (known) return known;
    const isWanted = await this.ask('vl_common.confirm', {
      title: this.text('vl_chat.create_secret_chat_confirm_title'),
      content: chatsOfTwo.hasAny(user.pubKey)
        ? this.app.localized.text('vl_chat.new_phone', { userName: getUserShowName(user) })
        : this.text('vl_chat.create_secret_chat_confirm_content'),
    });
    if (!isWanted) return undefined;
    const name = `${getPublicName(user)} & ${getPublicName(this.core.account.me)}`;
    const again = () => this.createSecretChatWithConfirmation(user);
    return this.create({ name, members: [user.pubKey] }, again, () =>
      this.writeOrInvite(user.pubKey),
    );
  }

  private async openMeshChat(peerId: string): Promise<void> {
    const me = this.core.account.currentPubKey;
    const known = await this.app.client.hub.sessions?.getSessionModel(peerId);
    const session = known ?? getDefaultSession(ChatType.meshPrivate, peerId, me);
    this.app.navigator.closeCovered();
    await this.openPage(session, { isPushWithReplace: true });
  }

  /** Opens the chat with oneself: each circle has one. It takes the place of the page on top. */
  async openSelfChat(): Promise<void> {
    const me = this.core.account.currentPubKey;
    const sessions = await this.app.client.hub.sessions?.sessionList();
    const known = sessions?.find((session) => isSelfChat(session, me));
    if (known) return this.openPage(known, { isPushWithReplace: true });
    const name = this.text('vl_chat.file_transfer_assistant');
    const content = this.text('vl_chat.create_self_chat_confirm_content');
    if (!(await this.ask('vl_common.confirm', { title: name, content }))) return;
    const group = await this.create({ name, members: [me] }, () => this.openSelfChat());
    if (group) await this.open(group, true);
  }

  /** Creates a group and opens it. With one other person it is the chat of the two, which may exist already. */
  async createGroup(name: string, members: readonly string[]): Promise<void> {
    const [other = '', ...more] = members;
    const known = more.length ? undefined : await this.core.groups.chatsOfTwo.find(other);
    const again = () => this.createGroup(name, members);
    const group = known ?? (await this.create({ name, members }, again));
    if (!group) return;
    await this.app.navigator.popToRoot();
    await this.open(group, false);
  }

  /** Chooses somebody's key package, and asks if there are several. The loading sign is hidden meanwhile. */
  readonly onKeyPackageSelection: KeyPackageSelection = async (pubKey, candidates) => {
    if (candidates.length < 2) return candidates[0]?.encodedKeyPackage;
    const { headsUp } = this.app.overlays;
    const sign = headsUp.value;
    headsUp.value = undefined;
    const user = this.core.account.getUserNotifier(pubKey);
    const choice = await KeyPackageSelectionDialog.show(this.app.overlays, user, candidates);
    headsUp.value = sign;
    return choice;
  };

  /** `again` starts anew once the user has a new key. */
  private async create(
    { name, members }: Omit<NewGroup, 'admins'>,
    again: () => Promise<void>,
    whenSomebodyCannot = () => this.tellWhoCannot(members),
  ): Promise<GroupDBISAR | undefined> {
    const { account, groups } = this.core;
    const group = { name, members, admins: [account.currentPubKey] };
    try {
      const created = await VLLoading.during(this.app.overlays, () =>
        groups.createMLSGroup(group, this.onKeyPackageSelection),
      );
      if (!created) await whenSomebodyCannot();
      const { text } = this.app.localized;
      const refused = created && describeRefused(created, members, text, account);
      if (refused) CommonToast.show(this.app.overlays, refused);
      return created;
    } catch (error) {
      await this.explain(error, again);
      return undefined;
    }
  }

  /** Says who of those chosen has no key for groups yet, so that the others can be chosen without them. */
  async tellWhoCannot(chosen: readonly string[]): Promise<void> {
    const { account, groups } = this.core;
    const reachable = await groups.keyPackages.store.getAllUsersWithLocalKeyPackages();
    const missing = chosen.filter((pubkey) => !reachable.includes(pubkey));
    if (!missing.length) return; // people have chosen none of somebody's keys
    const { text } = this.app.localized;
    const userName = namePeople(missing, text, account);
    CommonToast.show(this.app.overlays, text('vl_chat.create_group_fail_tips', { userName }));
  }

  /** Tells people why somebody could not be invited. Calls `again` when they have mended that. */
  async explain(error: unknown, again: () => Promise<void>, otherwise?: string): Promise<void> {
    if (error instanceof KeyPackageError) return this.handleKeyPackageError(error, again);
    CommonToast.show(this.app.overlays, explainFailure(error, this.app.localized.text, otherwise));
  }

  private async handleKeyPackageError(
    error: KeyPackageError,
    again: () => Promise<void>,
  ): Promise<void> {
    const { overlays } = this.app;
    const title = this.text('vl_chat.key_package_expired');
    if (!error.isOwnKeyPackage(this.core.account.currentPubKey)) {
      const content = this.text('vl_chat.other_user_keypackage_expired');
      await KnAlertDialog.show(overlays, [KnAlertAction.ok], { title, content });
      return;
    }
    const content = this.text('vl_chat.your_key_package_expired_refresh');
    if (!(await this.ask('vl_chat.refresh', { title, content }))) return;
    try {
      const { keyPackages } = this.core.groups;
      await VLLoading.during(overlays, () => keyPackages.recreatePermanentKeyPackage());
    } catch (failure) {
      const { text } = this.app.localized;
      const reason = explainFailure(failure, text, 'vl_chat.refresh_keypackage_failed');
      CommonToast.show(overlays, reason);
      return;
    }
    await again();
  }

  /**
   * Opens the chat in which somebody writes from another app, or offers an invitation: such apps lack keys for groups.
   */
  private async writeOrInvite(pubKey: string): Promise<void> {
    const known = await this.app.client.hub.sessions?.getSessionModel(pubKey);
    if (!known || isReadOnly(known, this.core)) return this.invite();
    return this.openPage(known, { isPushWithReplace: true, isForWriting: true });
  }

  /** Offers to show an invitation, for somebody who cannot be reached yet. */
  private async invite(): Promise<void> {
    const isWanted = await this.ask('vl_chat.invite_friends', {
      title: this.text('vl_chat.no_available_keypackages_title'),
      content: this.text('vl_chat.no_available_keypackages_content'),
    });
    if (isWanted) await this.app.modules.module('vl_usercenter')?.QRCodeDisplayPage();
  }

  private async open(group: GroupDBISAR, isPushWithReplace: boolean): Promise<void> {
    const { client } = this.app;
    const row = await client.hub.sessions?.getSessionModel(group.privateGroupId);
    const session = row ?? sessionOfGroup(group, this.core.account.currentPubKey);
    if (isPushWithReplace) this.app.navigator.closeCovered();
    return this.openPage(session, { isPushWithReplace, isForWriting: true });
  }

  private async openPage(session: ChatSessionModelISAR, options: OpenChatOptions): Promise<void> {
    await this.app.modules.module('vl_chat')?.ChatMessagePage(session, options);
  }

  private ask(label: string, question: { title: string; content: string }): Promise<boolean> {
    const confirmText = this.text(label);
    return KnAlertDialog.confirm(this.app.overlays, { ...question, confirmText, isDefault: true });
  }

  private text(key: string): string {
    return this.app.localized.text(key);
  }
}

import { EDMessage } from '../nostr/codecs/chats/EDMessage.ts';
import type { Event } from '../nostr/Event.ts';
import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { Account } from './account/Account.ts';
import { NotificationHelper } from './account/NotificationHelper.ts';
import { Relays } from './account/Relays.ts';
import type { ChatCoreInitConfig } from './ChatCoreInitConfig.ts';
import type { CoreCallBacks } from './CoreCallBacks.ts';
import { Calling } from './chat/calls/Calling.ts';
import { Channels } from './chat/channels/Channels.ts';
import { Contacts } from './chat/contacts/Contacts.ts';
import { giveUpUnsent } from './chat/mesh/giveUpUnsent.ts';
import { globalChatOf } from './chat/mesh/globalChat.ts';
import type { MeshChatService } from './chat/mesh/MeshChatService.ts';
import { Messages } from './chat/messages/Messages.ts';
import type { GroupDBISAR } from './chat/privateGroups/GroupDBISAR.ts';
import { Groups } from './chat/privateGroups/Groups.ts';
import { RelayGroup } from './chat/relayGroups/RelayGroup.ts';
import { RelayGroupActions } from './chat/relayGroups/RelayGroupActions.ts';
import { AccountCircle } from './circle/AccountCircle.ts';
import { CircleConfig } from './circle/CircleConfig.ts';
import { CircleMemberService } from './circle/hosted/CircleMemberService.ts';
import { Tenant } from './circle/hosted/Tenant.ts';
import { OpenCircle } from './circle/OpenCircle.ts';
import { Config } from './common/config/Config.ts';
import { Records } from './common/database/Records.ts';
import { RelayKind } from './common/network/RelayKind.ts';
import { BadgesHelper } from './moment/BadgesHelper.ts';
import { Moment } from './moment/Moment.ts';
import { NoteDBISAR } from './moment/NoteDBISAR.ts';
import { ZapReceipts } from './moment/ZapReceipts.ts';
import { ZapRecordsDBISAR } from './moment/ZapRecordsDBISAR.ts';
import { Zaps } from './moment/Zaps.ts';

/** A service that has something to do before the first event arrives. */
interface Starting {
  init(): Promise<void>;
}

/**
 * The services of one circle. A new one is a field here and a line in the constructor, which hands it the circle and
 * the services it works with; if it has something to start, its name stands in `start` too.
 */
export class ChatCoreManager {
  readonly accountCircle: AccountCircle;
  readonly circleConfig: CircleConfig;
  readonly circleMembers: CircleMemberService;
  readonly tenant: Tenant;
  readonly account: Account;
  readonly relays: Relays;
  readonly notes: Records<typeof NoteDBISAR.fields>;
  /** By invoice. */
  readonly zapRecords: Records<typeof ZapRecordsDBISAR.fields>;
  readonly messages: Messages;
  readonly moment: Moment;
  readonly notifications: NotificationHelper;
  readonly groups: Groups;
  readonly calling: Calling;
  readonly contacts: Contacts;
  readonly channels: Channels;
  readonly relayGroups: RelayGroup;
  readonly globalChat: ValueNotifier<GroupDBISAR>;
  readonly zaps: Zaps;
  private readonly config: Config;
  private nearby: MeshChatService | undefined;
  private readonly badges: BadgesHelper;
  private followNewcomers = () => {};

  /** Returns a core that runs. When this fails, nothing stays open. */
  static async initChatCoreWithConfig(config: ChatCoreInitConfig): Promise<ChatCoreManager> {
    const circle = await OpenCircle.open(config);
    try {
      const core = new ChatCoreManager(circle, config.callBacks);
      await core.start();
      return core;
    } catch (error) {
      console.error('ChatCoreManager initialization failed:', error);
      await circle.close().catch(console.error);
      throw error;
    }
  }

  private constructor(
    readonly circle: OpenCircle,
    private readonly callBacks: CoreCallBacks,
  ) {
    this.config = new Config(circle);
    this.accountCircle = new AccountCircle(circle);
    this.circleConfig = new CircleConfig(circle);
    this.globalChat = globalChatOf(this.circleConfig);
    this.circleMembers = new CircleMemberService(circle, this.accountCircle);
    this.tenant = new Tenant(circle, this.accountCircle, this.circleMembers, callBacks.stay);
    this.account = new Account(circle);
    this.tenant.info.subscribe(() => this.learnNames());
    this.relays = new Relays(circle, this.account);
    this.notes = new Records(circle.database, NoteDBISAR);
    this.zapRecords = new Records(circle.database, ZapRecordsDBISAR);
    this.messages = new Messages(
      circle,
      this.account.blockList,
      this.notes,
      this.zapRecords,
      callBacks.messages,
    );
    const receipts = new ZapReceipts(circle, this.account);
    this.moment = new Moment(circle, this.messages, this.notes, receipts);
    const groupActions = new RelayGroupActions(circle);
    this.notifications = new NotificationHelper(circle, this.circleConfig, groupActions);
    const { account, messages, moment, notifications } = this;
    this.groups = new Groups(circle, account, messages, notifications, callBacks.groups, () =>
      this.contacts.askAgain(),
    );
    this.calling = new Calling(circle, this.groups, messages, notifications, callBacks);
    this.contacts = new Contacts(circle, this.account, this.messages, callBacks.contacts, {
      0: ({ event }) => this.account.profile.handlePrivateEvent(event),
      1: ({ event }) => this.moment.handleNoteEvent(event, true),
      6: ({ event }) => this.moment.handleRepostsEvent(event, true),
      7: ({ event }) => this.moment.handleReactionEvent(event, true),
      14: ({ event }) => this.receivePrivateMessage(event),
      15: ({ event }) => this.receivePrivateMessage(event),
      42: ({ event }) => this.groups.handleOlderNotice(event),
      443: ({ event }) => this.groups.handleKeyPackageEvent(event),
      444: (welcome) => this.groups.handleWelcomeMessageEvent(welcome),
      1443: ({ event }) => this.groups.handleQuestionForNewPhone(event),
      10100: ({ event }) => this.contacts.secretChat.handleRequest(event),
      10101: ({ event }) => this.contacts.secretChat.handleAccept(event),
      10102: ({ event }) => this.contacts.secretChat.handleReject(event),
      10103: ({ event }) => this.contacts.secretChat.handleClose(event),
      10104: ({ event }) => this.contacts.secretChat.handleUpdate(event),
    });
    this.channels = new Channels(circle, account, messages, callBacks.publicChats);
    const others = { account, actions: groupActions, messages, moment };
    this.relayGroups = new RelayGroup(circle, others, callBacks.publicChats, (id) =>
      this.hasChat(id),
    );
    this.zaps = new Zaps(circle, account, this.moment);
    this.badges = new BadgesHelper(circle);
  }

  /** In a circle without a relay, where the device has a radio. */
  get mesh(): MeshChatService | undefined {
    return this.nearby;
  }

  /** Reads who is in a hosted circle: without a network people would else have to choose among keys. */
  private learnNames(): void {
    const reading = this.account.getUserInfos(this.members);
    const following = reading.then(() => this.followNewcomers());
    this.circle.work.start('Reading the members', following);
  }

  /** Of a hosted circle. */
  private get members(): string[] {
    return this.tenant.info.value?.members.map(({ pubkey }) => pubkey) ?? [];
  }

  /** A message to several people belongs to a group. */
  private receivePrivateMessage(event: Event): Promise<void> {
    return EDMessage.fromInnerEvent(event, this.account.currentPubKey)?.groupId
      ? this.groups.handleOlderMessage(event)
      : this.contacts.privateChat.handlePrivateMessage(event);
  }

  /** Connects last, so that all services are ready when the first event arrives. */
  private async start(): Promise<void> {
    const { account } = this;
    const { connect, needs, relay, work } = this.circle;
    await this.circle.load();
    await this.config.initConfig();
    await work.track(account.init());
    // Somebody new is a member a moment before they can publish their name.
    const isNameless = (pubkey: string) => !account.getUserNotifier(pubkey).value.lastUpdatedTime;
    this.followNewcomers = account.profile.follow(() => this.members.filter(isNameless), 'members');
    const services: Starting[] = [
      this.circleConfig,
      this.tenant,
      this.groups,
      this.calling,
      this.contacts,
      this.channels,
      this.relayGroups,
      ...(needs.operator.extendedFeatures ? [this.zaps, this.badges] : []),
    ];
    await Promise.all(services.map((service) => work.track(service.init())));
    if (!this.circle.hasRelay) return this.startMesh();
    const connecting = connect.connectRelays([relay], RelayKind.circleRelay).then((isConnected) => {
      if (!work.signal.aborted) this.callBacks.stay.relayConnectCallBack(isConnected);
      // The circle may be gone, and its relay with it.
      if (!isConnected) this.tenant.makeSure();
    });
    work.start('Connecting to the circle', connecting);
    work.start('Waiting for the circle', this.greetRelay());
  }

  private async startMesh(): Promise<void> {
    const { account, callBacks, circle, messages } = this;
    await giveUpUnsent(circle);
    const radio = await circle.needs.openRadio?.();
    if (!radio) return;
    const { MeshChatService } = await import('./chat/mesh/MeshChatService.ts');
    const parts = { circle, account, messages, callBacks, radio };
    this.nearby = await MeshChatService.open(parts);
    this.nearby.start();
  }

  /** Whether a chat with a person, a private group, a channel or a secret chat has this id. */
  private hasChat(id: string): boolean {
    return (
      this.account.userCache.has(id) ||
      this.groups.groups.has(id) ||
      this.channels.isKnown(id) ||
      this.contacts.secretChat.otherIn(id) !== undefined
    );
  }

  /** What is to be done once in each stay, as soon as the relay answers. */
  private async greetRelay(): Promise<void> {
    const { connect, relay, work } = this.circle;
    if (!(await connect.waitForRelayConnection({ relay }))) return;
    const publishing = this.groups.keyPackages.ensurePermanentKeyPackageOnRelay();
    work.start('Publishing the key package', publishing);
    this.tenant.makeSure();
    this.account.blockList.publishRest();
  }
}

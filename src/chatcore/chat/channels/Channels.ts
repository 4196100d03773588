import { Nip28 } from '../../../nostr/codecs/chats/Nip28.ts';
import type { Event } from '../../../nostr/Event.ts';
import { trace } from '../../../nostr/trace.ts';
import { Failure } from '../../../platform/Failure.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { LiveRecords } from '../../common/database/LiveRecords.ts';
import { ConnectStatus } from '../../common/network/ConnectStatus.ts';
import type { Followed } from '../../common/network/catchUp/Followed.ts';
import { RelayKind, receivingRelays } from '../../common/network/RelayKind.ts';
import { shortId } from '../../common/shortId.ts';
import { fromPublicMessage, type PublicChatCallBacks } from '../messages/fromPublicMessage.ts';
import { ChatType } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { ChannelDBISAR, newChannel } from './ChannelDBISAR.ts';
import { ChannelDescriptions } from './ChannelDescriptions.ts';
import { type ChannelLink, decodeChannel } from './decodeChannel.ts';

const MESSAGE = 42;
/** How many messages of each channel come by themselves. */
const NEWEST = 200;
/** In milliseconds. */
const PATIENCE = 5000;
const ONE_HOUR = 3600;
const ONE_DAY = 86_400;

const channelRelays: RelayKind[] = [...receivingRelays, RelayKind.channel];

/** Public channels: those in the user's list, and those that they have opened from a link. Anybody may write there. */
export class Channels {
  private readonly records: LiveRecords<typeof ChannelDBISAR.fields>;
  private readonly descriptions: ChannelDescriptions;
  /** Missing where the operator has closed the circles: people read what has come before. */
  private feed: Followed | undefined;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly messages: Messages,
    private readonly callBacks: PublicChatCallBacks,
  ) {
    const keyOf = ({ channelId }: ChannelDBISAR) => channelId;
    // Strangers write there at any hour, so channels are muted until the user changes that.
    const unknown = (channelId: string) =>
      newChannel({ channelId, name: shortId(channelId), mute: true });
    this.records = new LiveRecords(circle.database, ChannelDBISAR, keyOf, unknown);
    this.descriptions = new ChannelDescriptions(circle.connect, this.records);
  }

  async init(): Promise<void> {
    await this.records.load();
    const { catchUp, connect, needs, relay: circleRelay, work } = this.circle;
    if (!needs.operator.extendedFeatures || !this.circle.hasRelay) return;
    connect.addConnectStatusListener((relay, status, relayKinds) => {
      if (status === ConnectStatus.open && relayKinds.some((kind) => channelRelays.includes(kind)))
        this.describe([relay]);
    });
    this.feed = catchUp.follow({
      kinds: [MESSAGE],
      by: '#e',
      sources: (relay) => this.channelsOn(relay),
      relayKinds: channelRelays,
      overlap: { entering: ONE_DAY, returning: ONE_HOUR },
      newest: NEWEST,
      receive: async (events) => {
        await Promise.all(events.map((event) => this.receive(event)));
      },
    });
    this.account.whenMineChanges(['channelsList'], () => {
      this.welcomeBack();
      this.feed?.renew();
      this.describe(connect.relays(channelRelays));
    });
    const others = this.records.all().map(({ openedOn }) => openedOn);
    const relays = [...new Set(others)].filter((relay) => relay && relay !== circleRelay);
    work.start('Connecting to channels', connect.connectRelays(relays, RelayKind.channel));
  }

  /** Shows its short id until it is known. */
  getChannelNotifier(channelId: string): ValueNotifier<ChannelDBISAR> {
    return this.records.notifierOf(channelId);
  }

  /** The channel that a text leads to. There are none where the operator has closed its circles. */
  decodeChannel(text: string): ChannelLink | undefined {
    const link = this.feed && decodeChannel(text);
    return link && (link.isCertain || this.isKnown(link.channelId)) ? link : undefined;
  }

  /** Whether it is among the user's chats: then it opens also without a network. */
  isMine(channelId: string): boolean {
    const isListed = this.account.me.channelsList.includes(channelId);
    if (!this.records.has(channelId)) return isListed;
    const { hasLeft, openedOn } = this.records.get(channelId);
    return openedOn !== '' || (isListed && !hasLeft);
  }

  isKnown(channelId: string): boolean {
    const isDescribed = this.records.has(channelId) && this.records.get(channelId).createTime > 0;
    return isDescribed || this.isMine(channelId);
  }

  /** Returns whether one of the open relays has the channel. Fails when none of them answers. */
  async find(channelId: string): Promise<boolean> {
    const { connect, relay } = this.circle;
    // If a link has just opened the app, the relay is not connected yet.
    await inTime(connect.waitForRelayConnection({ relay }), PATIENCE);
    return this.descriptions.readCreations([channelId], connect.relays(channelRelays));
  }

  /** Returns whether this relay has the channel. If so, the relay stays connected. */
  async findOn(relay: string, channelId: string): Promise<boolean> {
    const isOpen = await this.circle.connect.connectRelays([relay], RelayKind.channel);
    let isThere = false;
    try {
      if (!isOpen) throw new Failure('SilentRelayError', `${relay} does not answer`);
      isThere = await this.descriptions.readCreations([channelId], [relay]);
    } finally {
      if (!isThere) this.leaveRelay(relay);
    }
    return isThere;
  }

  /** Adds the channel to the user's chats. From now on its relay is connected in each stay. */
  add(channelId: string, relay = this.circle.relay): void {
    if (this.isMine(channelId)) return;
    this.records.change(channelId, { openedOn: relay, hasLeft: false });
    this.feed?.renew();
    this.describe([relay]);
  }

  /** Deletes the channel from this device, with its messages. */
  async remove(channelId: string): Promise<void> {
    const { openedOn } = this.records.get(channelId);
    const hasLeft = this.account.me.channelsList.includes(channelId);
    this.records.change(channelId, { openedOn: '', hasLeft });
    this.feed?.forget(channelId);
    this.leaveRelay(openedOn);
    await this.messages.forgetGroupMessages(channelId);
  }

  setMute(channelId: string, mute: boolean): void {
    this.records.change(channelId, { mute });
  }

  /** Loads all messages since this time. Returns whether there may be older ones. */
  async loadChannelMessages(channelId: string, since: number): Promise<boolean> {
    return (await this.feed?.fetchSince(channelId, since)) ?? false;
  }

  /** For a user who has deleted all messages: from now on no older ones come. */
  giveUpOlder(channelId: string): void {
    this.feed?.giveUpOlder(channelId);
  }

  private get myChannels(): string[] {
    const opened = this.records.all().filter(({ openedOn }) => openedOn);
    const ids = [...this.account.me.channelsList, ...opened.map(({ channelId }) => channelId)];
    // A relay refuses the whole question when one of them is no id.
    return [...new Set(ids)].filter((id) => /^[0-9a-f]{64}$/.test(id) && this.isMine(id));
  }

  /** Channels that other apps don't list any more are no longer marked as left. Listed again, they come back. */
  private welcomeBack(): void {
    const { channelsList } = this.account.me;
    for (const { channelId } of this.records.all())
      if (!channelsList.includes(channelId)) this.records.change(channelId, { hasLeft: false });
  }

  /** A relay that is connected for some channels is not asked about the others. */
  private channelsOn(relay: string): string[] {
    const isForAll = this.circle.connect.relays(receivingRelays).includes(relay);
    return this.myChannels.filter((id) => isForAll || this.records.get(id).openedOn === relay);
  }

  private describe(relays: readonly string[]): void {
    const reading = relays.map((relay) => this.descriptions.read(this.channelsOn(relay), relay));
    this.circle.work.start('Reading about channels', Promise.all(reading));
  }

  private leaveRelay(relay: string): void {
    const isNeeded = this.records.all().some(({ openedOn }) => openedOn === relay);
    if (!isNeeded) this.circle.connect.closeConnects([relay], RelayKind.channel);
  }

  private async receive(event: Event): Promise<void> {
    const { channelId, content, thread } = Nip28.getChannelMessage(event);
    // The message may only mention one of the user's channels.
    if (!this.isMine(channelId)) return trace('dropped', event, 'it belongs to another channel');
    const place = { groupId: channelId, replyId: thread.reply?.eventId ?? '' };
    const { decryptSecret: _, ...message } = fromPublicMessage(event, content, {
      ...place,
      chatType: ChatType.channel,
    });
    if (await this.messages.addMessage(message)) this.callBacks.publicMessageCallBack(message);
  }
}

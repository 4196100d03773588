import { type Channel, Nip28 } from '../../../nostr/codecs/chats/Nip28.ts';
import type { Event } from '../../../nostr/Event.ts';
import { isUnreadable } from '../../../nostr/Unreadable.ts';
import type { LiveRecords } from '../../common/database/LiveRecords.ts';
import { fetchEvents } from '../../common/network/askRelays.ts';
import type { Connect } from '../../common/network/Connect.ts';
import { plainName } from '../../common/plainName.ts';
import { shortId } from '../../common/shortId.ts';
import type { ChannelDBISAR } from './ChannelDBISAR.ts';

const CREATION = 40;
const DESCRIPTION = 41;

/** What channels are called, and what they look like. Anybody can describe a channel, but only its creator counts. */
export class ChannelDescriptions {
  constructor(
    private readonly connect: Connect,
    private readonly channels: LiveRecords<typeof ChannelDBISAR.fields>,
  ) {}

  async read(channelIds: string[], relay: string): Promise<void> {
    if (!channelIds.length) return;
    await this.readCreations(channelIds, [relay]);
    await Promise.all(channelIds.map((channelId) => this.readNewest(channelId, relay)));
  }

  /** Returns whether one of the channels is there. Fails when no relay answers. */
  async readCreations(ids: string[], relays: string[]): Promise<boolean> {
    const events = await fetchEvents(this.connect, { kinds: [CREATION], ids }, relays);
    const created = events.flatMap((event) => readCreation(event) ?? []);
    for (const channel of created) {
      const { channelId, createdAt: createTime, owner: creator } = channel;
      const { updateTime, creator: known } = this.channels.get(channelId);
      const isDescribed = updateTime > 0 && known === creator;
      const texts = isDescribed ? {} : { updateTime: 0, ...textsOf(channel) };
      this.channels.change(channelId, { createTime, creator, ...texts });
    }
    return created.length > 0;
  }

  private async readNewest(channelId: string, relay: string): Promise<void> {
    const { creator } = this.channels.get(channelId);
    if (!creator) return;
    const filter = { kinds: [DESCRIPTION], authors: [creator], '#e': [channelId], limit: 1 };
    for (const event of await fetchEvents(this.connect, filter, [relay])) {
      const channel = Nip28.getChannelMetadata(event);
      const { updateTime, relay: relayURL = '' } = channel;
      const isNews = updateTime >= this.channels.get(channelId).updateTime;
      if (channel.channelId === channelId && isNews)
        this.channels.change(channelId, { updateTime, relayURL, ...textsOf(channel) });
    }
  }
}

function readCreation(event: Event): Channel | undefined {
  try {
    return Nip28.getChannelCreation(event);
  } catch (error) {
    if (!isUnreadable(error)) throw error;
    return undefined;
  }
}

function textsOf({ channelId, name, about, picture }: Channel) {
  return { name: plainName(name) || shortId(channelId), about, picture };
}

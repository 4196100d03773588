import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { LARGEST_CLOCK_FAULT } from '../../common/believableTime.ts';
import type { Messages } from './Messages.ts';
import type { ChatPlace } from './messageWindow.ts';

/** The times that the user's messages get. Everybody in the chat sees them. */
export class WritingTimes {
  /** The last time in each chat. Its message may not be stored yet. */
  private readonly last = new Map<string, number>();

  constructor(private readonly messages: Messages) {}

  /**
   * Returns the time for a message, in seconds: after all that stands in the chat, so that an answer follows its question
   * though the clocks differ. No two messages of the user have the same second: relays send those of one second in any
   * order.
   */
  async next(place: ChatPlace): Promise<number> {
    const chatId = 'groupId' in place ? place.groupId : place.receiver;
    const now = currentUnixTimestampSeconds();
    const latest = now + LARGEST_CLOCK_FAULT;
    const [newest] = await this.messages.loadMessagesFromDB({ ...place, until: latest, limit: 1 });
    const known = [newest?.createTime ?? 0, this.last.get(chatId) ?? 0];
    const time = Math.max(now, ...known.filter((one) => one < latest).map((one) => one + 1));
    this.last.set(chatId, time);
    return time;
  }
}

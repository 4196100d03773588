import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { withoutMessage } from './LoadedMessages.ts';

/** In milliseconds: 24 days, the longest time that a timer can wait. Longer ones would end at once. */
const LONGEST = 2 ** 31 - 1;

/** Lets messages disappear when their time has come. */
export class Expirations {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly lookAgain: () => void) {}

  /**
   * Returns the messages that are left, and looks again when the next one has to go. Quotes disappear with what they quote.
   */
  follow(messages: readonly UIMessage[]): readonly UIMessage[] {
    this.dispose();
    const now = Date.now();
    let left = messages;
    let next = Infinity;
    const withQuote = (one: UIMessage) => (one.repliedMessage ? [one, one.repliedMessage] : one);
    for (const { id, expiration } of messages.flatMap(withQuote)) {
      const end = expiration ? expiration * 1000 : Infinity;
      if (end <= now) left = withoutMessage(left, id);
      else next = Math.min(next, end);
    }
    if (next < Infinity) this.timer = setTimeout(this.lookAgain, Math.min(next - now, LONGEST));
    return left;
  }

  dispose(): void {
    clearTimeout(this.timer);
  }
}

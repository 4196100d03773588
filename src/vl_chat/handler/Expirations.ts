import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';

/** What a timer can wait: 24 days. Longer ones would end at once. */
const LONGEST = 2 ** 31 - 1;

/** Lets messages disappear when their time has come. */
export class Expirations {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly lookAgain: () => void) {}

  /** Gives those that are left, and looks again when the next one has to go. */
  follow(messages: readonly UIMessage[]): readonly UIMessage[] {
    this.dispose();
    const now = Date.now();
    const isOver = ({ expiration }: UIMessage) => !!expiration && expiration * 1000 <= now;
    const left = messages.some(isOver) ? messages.filter((message) => !isOver(message)) : messages;
    const next = left.reduce(
      (earliest, { expiration }) => Math.min(earliest, expiration || Infinity),
      Infinity,
    );
    if (next < Infinity)
      this.timer = setTimeout(this.lookAgain, Math.min(next * 1000 - now, LONGEST));
    return left;
  }

  dispose(): void {
    clearTimeout(this.timer);
  }
}

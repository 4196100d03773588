import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { MessageDBISAR } from '../messages/MessageDBISAR.ts';

/**
 * People who write from other apps and have no answer yet. Nothing is loaded from addresses that they give: they would
 * learn where the user is, and when.
 */
export class Strangers {
  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
  ) {}

  /** Call it before the message is shown. `people` are in the chat, with or without the user. */
  async wrote(sender: string, people: readonly string[]): Promise<void> {
    const { currentPubKey } = this.account;
    if (sender === currentPubKey) return this.answered(people);
    const isNew = (person: string) =>
      person !== currentPubKey && !this.account.me.strangers.includes(person);
    const unanswered: string[] = [];
    for (const person of people.filter(isNew))
      if (!(await this.hasWrittenTo(person))) unanswered.push(person);
    const { strangers } = this.account.me;
    if (unanswered.length)
      await this.account.syncMe({ strangers: [...new Set([...strangers, ...unanswered])] });
  }

  async answered(people: readonly string[]): Promise<void> {
    const { strangers } = this.account.me;
    const left = strangers.filter((stranger) => !people.includes(stranger));
    if (left.length < strangers.length) await this.account.syncMe({ strangers: left });
  }

  private async hasWrittenTo(person: string): Promise<boolean> {
    const isAnswer = 'WHERE sender = ? AND receiver = ? LIMIT 1';
    const people = [this.account.currentPubKey, person];
    return (await this.circle.database.find(MessageDBISAR, isAnswer, people)).length > 0;
  }
}

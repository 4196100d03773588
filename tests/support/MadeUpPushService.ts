import type { PushService } from '../../src/platform/PushService.ts';

/** A phone's push service that tells what it was asked for, and has each challenge signed. */
export class MadeUpPushService implements PushService {
  readonly log: string[] = [];
  /** What it would say to the relay. */
  answer: unknown;

  async start(
    serverRelay: string,
    pubkey: string,
    answerChallenge: (challenge: string) => Promise<string>,
  ): Promise<void> {
    this.log.push(`start ${serverRelay} ${pubkey}`);
    this.answer = JSON.parse(await answerChallenge('Who are you?'));
  }

  async stop(): Promise<void> {
    this.log.push('stop');
  }
}

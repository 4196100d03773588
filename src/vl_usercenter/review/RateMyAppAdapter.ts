import type { Preferences } from '../../platform/Preferences.ts';

const DAY = 24 * 60 * 60 * 1000;
const PREFIX = 'vl_rate_my_app_';

const DAYS_AT_FIRST = 7;
const LAUNCHES = 10;
const DAYS_BETWEEN = 90;

interface Conditions {
  /** In milliseconds since 1970. People are not asked before that time. */
  minimumDate: number;
  launches: number;
  doNotOpenAgain: boolean;
}

/** Decides when people are asked to review the app. That is kept for the device, not for the account. */
export class RateMyAppAdapter {
  constructor(private readonly preferences: Preferences) {}

  shouldPrompt(): boolean {
    const { minimumDate, launches, doNotOpenAgain } = this.read();
    return Date.now() > minimumDate && launches >= LAUNCHES && !doNotOpenAgain;
  }

  async countLaunch(): Promise<void> {
    const { launches } = this.read();
    await this.save({ launches: launches + 1 });
  }

  /** Puts the next time off until the app was opened as often again, and at least by `DAYS_BETWEEN`. */
  async markRequestReview(): Promise<void> {
    const launches = this.read().launches - LAUNCHES;
    await this.save({ launches, minimumDate: Date.now() + DAYS_BETWEEN * DAY });
  }

  async markRated(): Promise<void> {
    await this.save({ doNotOpenAgain: true });
  }

  private read(): Conditions {
    const stored = (name: keyof Conditions) => this.preferences.get(PREFIX + name);
    return {
      minimumDate: Number(stored('minimumDate') ?? Date.now() + DAYS_AT_FIRST * DAY),
      launches: Number(stored('launches') ?? 0),
      doNotOpenAgain: stored('doNotOpenAgain') === 'true',
    };
  }

  private async save(changes: Partial<Conditions>): Promise<void> {
    for (const [name, value] of Object.entries({ ...this.read(), ...changes }))
      await this.preferences.set(PREFIX + name, String(value));
  }
}

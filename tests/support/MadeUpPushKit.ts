import type { LocalNotice, LocalPushKit } from '../../src/platform/LocalPushKit.ts';

/** A device whose notices a test can read, and whose owner has allowed them. */
export class MadeUpPushKit implements LocalPushKit {
  permission: NotificationPermission = 'granted';
  readonly shown = new Map<string, LocalNotice>();
  /** How often it has made a sound. */
  sounds = 0;

  async requestPermission(): Promise<boolean> {
    return this.permission === 'granted';
  }

  async showInstant(notice: LocalNotice): Promise<void> {
    this.sounds++;
    this.shown.set(notice.thread, notice);
  }

  async cancel(thread: string): Promise<void> {
    this.shown.delete(thread);
  }

  async cancelAll(): Promise<void> {
    this.shown.clear();
  }

  onTap(): void {}

  get texts(): string[][] {
    return [...this.shown.values()].map(({ title, body }) => [title, body]);
  }
}

import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Who wakes whom in the circle that the user is in. What is impossible here is absent. */
export interface NotificationSwitches {
  /** Whether the user's messages wake others. */
  readonly send: ValueNotifier<boolean> | undefined;
  /** Whether the user hears of messages while they do something else. */
  readonly receive: ValueNotifier<boolean> | undefined;
  /** Whether that is so without the app, too. */
  readonly hearsWhileClosed: boolean;
  setAllowSendNotification(isOn: boolean): void;
  /** To be called for a tap: people may have to allow it. Fails when it cannot be on. */
  setAllowReceiveNotification(isOn: boolean): Promise<void>;
}

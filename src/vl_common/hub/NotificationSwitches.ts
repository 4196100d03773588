import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Who wakes whom in the circle that the user is in. What is impossible here is absent. */
export interface NotificationSwitches {
  /** Whether the user hears of messages while the app is hidden. */
  readonly receive?: ValueNotifier<boolean>;
  /** To be called for a tap: people may have to allow it. Fails when it cannot be on. */
  setAllowReceiveNotification(isOn: boolean): Promise<void>;
}

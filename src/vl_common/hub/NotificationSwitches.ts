import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Whether people in the circle wake each other with their messages. A switch is missing where that is impossible. */
export interface NotificationSwitches {
  /** Whether the user's messages wake others. */
  readonly send: ValueNotifier<boolean> | undefined;
  /** Whether the user hears of messages while they do something else. */
  readonly receive: ValueNotifier<boolean> | undefined;
  /** Whether the user also hears of them while the app is closed. */
  readonly hearsWhileClosed: boolean;
  setAllowSendNotification(isOn: boolean): void;
  /** Call it for a tap: people may have to allow it. Fails when it cannot be on. */
  setAllowReceiveNotification(isOn: boolean): Promise<void>;
}

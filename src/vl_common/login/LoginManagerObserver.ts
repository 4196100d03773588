import type { Circle } from '../../chatcore/circle/Circle.ts';
import type { CircleLoss } from '../../chatcore/circle/hosted/CircleLoss.ts';
import type { LoginFailure } from './LoginFailure.ts';

/** Hears of logins and logouts. Each observer takes what it needs. */
export interface LoginManagerObserver {
  /** The account's last circle has been entered by now, if that was possible. */
  onLoginSuccess?(): void;
  onLoginFailure?(failure: LoginFailure): void;
  onLogout?(): void;
  /** After each attempt to enter a circle. */
  onCircleChange?(isEntered: boolean): void;
  /** Once for each stay: whether the circle's relay answered the first time it was called. */
  onCircleConnected?(isConnected: boolean): void;
  /** A hosted circle has ended, or the user is no longer in it. Its chats are still on this device. */
  onCircleLost?(circle: Circle, reason: CircleLoss): void;
}

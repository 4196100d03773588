import type { Circle } from '../../chatcore/circle/Circle.ts';

/** What this device knows about somebody who signs in here. Never changed, only replaced. */
export interface AccountModel {
  readonly pubkey: string;
  readonly circles: readonly Circle[];
  readonly lastLoginCircleId?: string;
}

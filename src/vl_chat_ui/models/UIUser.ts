import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';

export interface UIUser {
  /** The public key. */
  readonly id: string;
  /** What is known about them, which may change while they are on the screen: `account.getUserNotifier(id)`. */
  readonly profileRecord: ValueNotifier<Parameters<typeof getUserShowName>[0]>;
  /** Nothing is loaded from addresses that they have chosen. */
  readonly isStranger?: boolean;
}

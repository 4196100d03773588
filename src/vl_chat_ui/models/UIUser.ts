import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';

export interface UIUser {
  /** The public key. */
  readonly id: string;
  /** The person's profile, which may change while it is on the screen: `account.getUserNotifier(id)`. */
  readonly profileRecord: ValueNotifier<Parameters<typeof getUserShowName>[0]>;
  /** If true, nothing is loaded from addresses that this person has chosen. */
  readonly isStranger?: boolean;
}

import type { IconName } from '../../vl_common/component/image/images.ts';

/** An entry of the "+": something to send that is no text. */
export interface InputMoreItem {
  readonly id: string;
  /** Returns the title in the present language. */
  readonly title: () => string;
  readonly icon: IconName;
  readonly action: () => void;
}

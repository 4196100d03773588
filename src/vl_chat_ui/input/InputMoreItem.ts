import type { IconName } from '../../vl_common/component/image/images.ts';

/** Something else than a text that can be sent. */
export interface InputMoreItem {
  readonly id: string;
  /** In the language of this moment. */
  readonly title: () => string;
  readonly icon: IconName;
  readonly action: () => void;
}

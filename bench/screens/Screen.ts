import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { VLApp } from '../../src/vl_common/utils/VLApp.ts';

/** Measured in the app itself, on a slow phone. */
export interface Screen {
  /** What somebody has on the device before the app starts. Without it nobody is signed in. */
  store?(core: ChatCoreManager, app: VLApp): Promise<void>;
  /** Begins while the app starts. Answers with lines, "name: value unit". */
  measure(app: VLApp): Promise<string[]>;
}

import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';

/** Measured in the app itself. */
export interface Screen {
  /** How many times as long the processor takes. Without it four times, as on a cheap phone. */
  slowdown?: number;
  /** What somebody has on the device before the app starts. Without it nobody is signed in. */
  store?(core: ChatCoreManager, app: VLApp): Promise<void>;
  /** Begins while the app starts. Answers with lines, "name: value unit". */
  measure(app: VLApp): Promise<string[]>;
}

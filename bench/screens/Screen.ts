import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import type { VLApp } from '../../src/vl_common/VLApp.ts';
import type { Network } from '../Browser.ts';

export interface Conditions {
  /** How many times as long the processor takes: four if nothing is said, as on a cheap phone. */
  slowdown: number;
  /** How often the app starts. Each figure is the middle one. Without it once. */
  starts: number;
  /** Whether the memory that its page holds afterwards is a figure, too. */
  hasMemory: boolean;
  /** Without it servers answer as fast as this machine can. */
  network?: Network;
}

/** A measurement that runs in the app itself. */
export interface Screen extends Partial<Conditions> {
  /** Stores what somebody has on the device before the app starts. Without it nobody is signed in. */
  store?(core: ChatCoreManager, app: VLApp): Promise<unknown>;
  /** Begins while the app starts. Returns lines, "name: value unit". */
  measure(app: VLApp): Promise<string[]>;
}

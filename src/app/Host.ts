import type { ThreadPoolManager } from '../chatcore/common/thread/ThreadPoolManager.ts';
import type { AppStore } from '../platform/AppStore.ts';
import type { BluetoothHost } from '../platform/BluetoothHost.ts';
import type { OpenLine } from '../platform/CallLine.ts';
import type { Connections } from '../platform/Connections.ts';
import type { Files } from '../platform/Files.ts';
import type { LocalPushKit } from '../platform/LocalPushKit.ts';
import type { OpenPicture } from '../platform/OpenPicture.ts';
import type { ServeParts } from '../platform/PartedFile.ts';
import type { Preferences } from '../platform/Preferences.ts';
import type { PushService } from '../platform/PushService.ts';
import type { OpenVoice, PrepareToRecord, RecordVoice } from '../platform/RecordVoice.ts';
import type { SafePlace } from '../platform/SafePlace.ts';
import type { SecureStore } from '../platform/SecureStore.ts';
import type { SignerApps } from '../platform/SignerApps.ts';
import type { TorHost } from '../platform/TorHost.ts';
import type { newAvatar } from '../vl_common/files/newAvatar.ts';
import type { StorageTasks } from './workers/storageTasks.ts';

/** What one client gets from the device it runs on. */
export interface Host {
  readonly threads: ThreadPoolManager;
  readonly storage: StorageTasks;
  /** The device's own way to servers, for the app's gate alone. */
  readonly connections: Connections;
  /** For calls. They go from device to device, past the gate. */
  readonly openLine: OpenLine;
  readonly files: Files;
  readonly openPicture: OpenPicture;
  readonly prepareToRecord: PrepareToRecord;
  readonly recordVoice: RecordVoice;
  readonly openVoice: OpenVoice;
  readonly serveParts: ServeParts;
  readonly newAvatar: typeof newAvatar;
  readonly preferences: Preferences;
  readonly secureStore: SecureStore;
  /** Where to install the app if the browser deletes its data after a week. Missing if data stays. */
  readonly safePlace?: SafePlace;
  /** Some browsers have no notices. */
  openPushKit?(): Promise<LocalPushKit>;
  /** A browser has none of what follows. */
  readonly appStore?: AppStore;
  readonly pushService?: PushService;
  readonly bluetooth?: BluetoothHost;
  readonly signerApps?: SignerApps;
  readonly tor?: TorHost;
}

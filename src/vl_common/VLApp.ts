import { createContext, useContext, useState } from 'react';
import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import type { CoreNeeds } from '../chatcore/CoreNeeds.ts';
import type { ThreadPoolManager } from '../chatcore/common/thread/ThreadPoolManager.ts';
import type { AppStore } from '../platform/AppStore.ts';
import type { OpenLine } from '../platform/CallLine.ts';
import type { Files } from '../platform/Files.ts';
import type { LocalPushKit } from '../platform/LocalPushKit.ts';
import type { OpenPicture } from '../platform/OpenPicture.ts';
import type { Preferences } from '../platform/Preferences.ts';
import type { PushService } from '../platform/PushService.ts';
import type { OpenVoice, PrepareToRecord, RecordVoice } from '../platform/RecordVoice.ts';
import type { SafePlace } from '../platform/SafePlace.ts';
import type { SignerApps } from '../platform/SignerApps.ts';
import type { TorHost } from '../platform/TorHost.ts';
import type { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import type { Localized } from '../vl_localizable/Localized.ts';
import type { VLModuleService } from '../vl_module_service/VLModuleService.ts';
import type { ThemeManager } from '../vl_theme/ThemeManager.ts';
import type { Overlays } from './component/overlay/Overlays.ts';
import type { FeatureModules } from './FeatureModules.ts';
import type { CircleFiles } from './files/CircleFiles.ts';
import type { LastChats } from './hub/LastChats.ts';
import type { VLChatBinding } from './hub/VLChatBinding.ts';
import type { LoginManager } from './login/LoginManager.ts';
import type { LoginUserNotifier } from './login/LoginUserNotifier.ts';
import type { OwnProfile } from './login/profile/OwnProfile.ts';
import type { MediaTurn } from './media/MediaTurn.ts';
import type { VLNavigator } from './navigator/VLNavigator.ts';
import type { TorNetworkHelper } from './network/TorNetworkHelper.ts';
import type { AppConfigHelper } from './utils/AppConfigHelper.ts';

/** The app behind the screens, as they know it. */
export interface VLClient {
  /** The parts of the device that screens use themselves. */
  readonly host: {
    readonly threads: ThreadPoolManager;
    readonly files: Pick<Files, 'list'>;
    readonly openPicture: OpenPicture;
    readonly preferences: Preferences;
    readonly appStore?: AppStore;
    readonly openLine: OpenLine;
    openPushKit?(): Promise<LocalPushKit>;
    readonly pushService?: PushService;
    readonly prepareToRecord: PrepareToRecord;
    readonly recordVoice: RecordVoice;
    readonly openVoice: OpenVoice;
    readonly signerApps?: SignerApps;
    readonly safePlace?: SafePlace;
    readonly tor?: TorHost;
  };
  readonly needs: CoreNeeds;
  readonly cache: VLCacheManager;
  readonly appConfig: AppConfigHelper;
  readonly login: LoginManager;
  readonly loginUser: LoginUserNotifier;
  readonly ownProfile: OwnProfile;
  readonly hub: VLChatBinding;
  readonly lastChats: LastChats;
  readonly tor: TorNetworkHelper;
  readonly mediaTurn: MediaTurn;
  /** The pictures and files of the circle that this core runs for. */
  filesOf(core: ChatCoreManager): CircleFiles;
  /** Returns a kept profile photo of this size from `lastChats`, whose circle is not open yet. */
  readLastFace(url: string, size: number): Promise<Blob | undefined>;
}

/** What every screen and its controller work with. */
export interface VLApp {
  readonly client: VLClient;
  readonly navigator: VLNavigator;
  readonly overlays: Overlays;
  readonly localized: Localized;
  readonly themeManager: ThemeManager;
  readonly modules: VLModuleService<FeatureModules>;
}

export const AppContext = createContext<VLApp | undefined>(undefined);

export function useApp(): VLApp {
  const app = useContext(AppContext);
  if (!app) throw new Error('There is no AppContext around this component');
  return app;
}

/** Returns the services of the circle in which the component was first drawn: it never shows another one's data. */
export function useCore(): ChatCoreManager {
  const { login } = useApp().client;
  const [core] = useState(() => login.state.value.core);
  if (!core) throw new Error('This component is for people who are in a circle');
  return core;
}

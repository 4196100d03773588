import type { CoreNeeds } from '../chatcore/CoreNeeds.ts';
import type { Operator } from '../chatcore/common/config/Operator.ts';
import { schemaOf } from '../chatcore/common/database/recordType.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { ChatDraftISAR } from '../vl_chat/drafts/ChatDraftISAR.ts';
import { ChosenFileISAR } from '../vl_chat/drafts/ChosenFileISAR.ts';
import { VoiceDraftISAR } from '../vl_chat/drafts/VoiceDraftISAR.ts';
import { CircleFiles } from '../vl_common/files/CircleFiles.ts';
import { FileServerModel } from '../vl_common/files/FileServerModel.ts';
import { fileNameOf } from '../vl_common/files/fileNameOf.ts';
import { thumbnailName } from '../vl_common/files/Pictures.ts';
import { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { LastChats } from '../vl_common/hub/LastChats.ts';
import { VLChatBinding } from '../vl_common/hub/VLChatBinding.ts';
import { VLUserInfoManager } from '../vl_common/hub/VLUserInfoManager.ts';
import { AccountPathManager } from '../vl_common/login/account/AccountPathManager.ts';
import { DBKeyManager } from '../vl_common/login/account/DBKeyManager.ts';
import { LastAccount } from '../vl_common/login/account/LastAccount.ts';
import { SignerAppLogin } from '../vl_common/login/account/SignerAppLogin.ts';
import { DemoReview } from '../vl_common/login/DemoReview.ts';
import { LoginManager } from '../vl_common/login/LoginManager.ts';
import { LoginUserNotifier } from '../vl_common/login/LoginUserNotifier.ts';
import { Introduction } from '../vl_common/login/profile/Introduction.ts';
import { OwnProfile } from '../vl_common/login/profile/OwnProfile.ts';
import { MediaTurn } from '../vl_common/media/MediaTurn.ts';
import { TorNetworkHelper } from '../vl_common/network/TorNetworkHelper.ts';
import { VLHttpOverrides } from '../vl_common/network/VLHttpOverrides.ts';
import { AppConfigHelper } from '../vl_common/utils/AppConfigHelper.ts';
import { oneForEachStay } from '../vl_common/utils/oneForEachStay.ts';
import type { Host } from './Host.ts';

/** The whole app without its screens. Clients share nothing: two of them fit into one process. */
export class Client {
  readonly tor: TorNetworkHelper;
  readonly needs: CoreNeeds;
  readonly cache: VLCacheManager;
  readonly appConfig: AppConfigHelper;
  readonly paths: AccountPathManager;
  readonly login: LoginManager;
  readonly loginUser: LoginUserNotifier;
  readonly ownProfile: OwnProfile;
  readonly hub = new VLChatBinding();
  readonly lastChats: LastChats;
  readonly mediaTurn = new MediaTurn();
  private readonly userInfo = new VLUserInfoManager(this.hub);
  /** What the core of each circle calls when something happens. */
  readonly callBacks = this.userInfo.addChatCallBack();

  readonly filesOf = oneForEachStay((core) => {
    const { host, paths } = this;
    return new CircleFiles(core, { ...host, paths });
  });

  constructor(
    readonly host: Host,
    operator: Operator,
  ) {
    const { preferences, secureStore, signerApps, storage } = host;
    this.cache = new VLCacheManager(preferences);
    this.appConfig = new AppConfigHelper(this.cache);
    const { useTorNetworkNotifier } = this.appConfig;
    this.tor = new TorNetworkHelper(
      host.tor,
      () => useTorNetworkNotifier.value || this.isInOnionCircle,
    );
    if (useTorNetworkNotifier.value) this.tor.initialize().catch(console.error);
    useTorNetworkNotifier.subscribe(() => this.connectAnew());
    const wayNearby = host.bluetooth ?? operator.meshHubUrl;
    const endpoints = Object.values(operator.endpoints);
    const hostAliases = new Map(endpoints.map(({ address, alias = '' }) => [address, alias]));
    const gate = new VLHttpOverrides(
      host.connections,
      this.tor,
      hostAliases,
      () => useTorNetworkNotifier.value,
    );
    this.needs = {
      operator,
      openRadio: wayNearby
        ? async () => {
            const { openRadio } = await import('./openRadio.ts');
            return openRadio(wayNearby, (url) => gate.openSocket(url));
          }
        : undefined,
      hostAliases,
      nostr: host.threads.runOtherTask,
      openStorage: (name, keyHex, tables) =>
        host.storage.openStorage(name, keyHex, [
          ...tables,
          schemaOf(ChatSessionModelISAR),
          schemaOf(FileServerModel),
          schemaOf(ChatDraftISAR),
          schemaOf(ChosenFileISAR),
          schemaOf(VoiceDraftISAR),
        ]),
      openSocket: (url) => gate.openSocket(url),
      httpFetch: (url, request) => gate.httpFetch(url, request),
      httpUpload: (url, upload) => gate.httpUpload(url, upload),
    };
    this.paths = new AccountPathManager(host.files, storage, () => ({
      publicKey: this.login.currentPubkey,
      circleId: this.login.currentCircle?.id ?? '',
    }));
    this.lastChats = new LastChats(secureStore);
    this.login = new LoginManager({
      core: this.needs,
      callBacks: this.callBacks,
      threads: host.threads,
      databases: storage,
      keys: new DBKeyManager(secureStore, storage),
      lastAccount: new LastAccount(this.cache, secureStore),
      lastChats: this.lastChats,
      paths: this.paths,
      secureStore,
      signerApps: new SignerAppLogin(
        signerApps,
        this.cache,
        this.needs.nostr,
        preferences,
        operator.signerApps,
      ),
      tor: this.tor,
    });
    this.userInfo.followCircleRelay(this.login.state);
    this.loginUser = new LoginUserNotifier(this.login.state);
    this.ownProfile = new OwnProfile(host.files, this.paths);
    this.login.addObserver({
      onCircleChange: () => this.introduceUser(),
      onLogout: () => this.ownProfile.forget(),
    });
    const { demo } = operator;
    if (demo) this.login.addObserver(new DemoReview(demo, this.login, this.hub, this.cache));
  }

  async readLastFace(url: string, size: number): Promise<Blob | undefined> {
    const last = this.lastChats.shown.value;
    if (!last) return undefined;
    const folder = this.paths.getCircleImageCachePath(last.owner, last.circleId);
    const path = `${folder}/${fileNameOf(thumbnailName(url, size))}`;
    return this.host.files.read(path).catch(() => undefined);
  }

  private get isInOnionCircle(): boolean {
    return TorNetworkHelper.isOnionUrl(this.login.currentCircle?.relayUrl ?? '');
  }

  /** Connects anew, with Tor or without it: relays with an open connection would still see where the user is. */
  private connectAnew(): void {
    const { core, signer } = this.login.state.value;
    core?.circle.connect.resetConnection();
    if (signer && 'resetConnection' in signer) signer.resetConnection();
    const isWanted = this.appConfig.useTorNetworkNotifier.value;
    (isWanted ? this.tor.initialize() : this.tor.stop()).catch(console.error);
  }

  private introduceUser(): void {
    const { core } = this.login.state.value;
    if (!core) return;
    new Introduction(core, this.filesOf(core), this.ownProfile, this.host.newAvatar).start();
  }
}

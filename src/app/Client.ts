import type { CoreNeeds } from '../chatcore/CoreNeeds.ts';
import type { Operator } from '../chatcore/common/config/Operator.ts';
import { schemaOf } from '../chatcore/common/database/recordType.ts';
import type { OpenDatabase } from '../platform/OpenDatabase.ts';
import { VLCacheManager } from '../vl_cache_manager/VLCacheManager.ts';
import { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { VLChatBinding } from '../vl_common/hub/VLChatBinding.ts';
import { VLUserInfoManager } from '../vl_common/hub/VLUserInfoManager.ts';
import { AccountPathManager } from '../vl_common/login/AccountPathManager.ts';
import { DBKeyManager } from '../vl_common/login/DBKeyManager.ts';
import { DemoReview } from '../vl_common/login/DemoReview.ts';
import { LoginManager } from '../vl_common/login/LoginManager.ts';
import { LoginUserNotifier } from '../vl_common/login/LoginUserNotifier.ts';
import { SignerAppLogin } from '../vl_common/login/SignerAppLogin.ts';
import { TorNetworkHelper } from '../vl_common/network/TorNetworkHelper.ts';
import { VLHttpOverrides } from '../vl_common/network/VLHttpOverrides.ts';
import type { Host } from './Host.ts';

const PATIENCE = 10_000;

/** The smallest private key there is, and its public key. */
const PRIVATE_KEY = '1'.padStart(64, '0');
const PUBLIC_KEY = '79be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798';

/** The whole app without its screens. Clients share nothing: two of them fit into one process. */
export class Client {
  readonly tor: TorNetworkHelper;
  readonly needs: CoreNeeds;
  readonly cache: VLCacheManager;
  readonly paths: AccountPathManager;
  readonly login: LoginManager;
  readonly loginUser: LoginUserNotifier;
  readonly hub = new VLChatBinding();
  private readonly userInfo = new VLUserInfoManager(this.hub);
  /** What the core says, whatever circle it runs for. */
  readonly callBacks = this.userInfo.addChatCallBack();
  private checked: Promise<OpenDatabase> | undefined;

  constructor(
    readonly host: Host,
    operator: Operator,
  ) {
    this.tor = new TorNetworkHelper(host.tor);
    const endpoints = Object.values(operator.endpoints);
    const hostAliases = new Map(endpoints.map(({ address, alias }) => [address, alias]));
    const gate = new VLHttpOverrides(host.connections, this.tor, hostAliases);
    this.needs = {
      operator,
      hostAliases,
      nostr: host.threads.runOtherTask,
      openStorage: (name, keyHex, tables) =>
        host.storage.openStorage(name, keyHex, [...tables, schemaOf(ChatSessionModelISAR)]),
      openSocket: (url) => gate.openSocket(url),
      httpFetch: (url, request) => gate.httpFetch(url, request),
    };
    const { preferences, signerApps, storage } = host;
    this.cache = new VLCacheManager(preferences);
    this.paths = new AccountPathManager(host.files, storage, () => ({
      publicKey: this.login.currentPubkey,
      circleId: this.login.currentCircle?.id ?? '',
    }));
    this.login = new LoginManager({
      core: this.needs,
      callBacks: this.callBacks,
      threads: host.threads,
      databases: storage,
      keys: new DBKeyManager(host.secureStore, storage),
      paths: this.paths,
      cache: this.cache,
      signerApps: new SignerAppLogin(signerApps, this.cache, this.needs.nostr, preferences),
      tor: this.tor,
    });
    this.userInfo.followCircleRelay(this.login.state);
    this.loginUser = new LoginUserNotifier(this.login.state);
    const { demo } = operator;
    if (demo) this.login.addObserver(new DemoReview(demo, this.login, this.hub, this.cache));
  }

  /** Whether what a chat needs is there. Each fails with what is in the way. */
  readonly checks = {
    Database: () => inTime(this.checkDatabase()),
    Workers: () => inTime(this.checkWorkers()),
    Relay: () => inTime(this.checkRelay()),
  };

  private async checkDatabase(): Promise<void> {
    const visits = { name: 'visit', columns: { time: 'INTEGER' } };
    // The key is no secret, and neither is what it locks.
    this.checked ??= this.host.storage.open('check', '00'.repeat(32), [visits]);
    const database = await this.checked;
    const time = Date.now();
    await database.write([{ table: 'visit', sql: 'INSERT INTO visit VALUES (?)', rows: [[time]] }]);
    const [visit] = await database.read('SELECT max(time) AS time FROM visit');
    if (visit?.time !== time) throw new Error('The database does not keep what is written');
  }

  private async checkWorkers(): Promise<void> {
    const publicKey = await this.needs.nostr.getPublicKey(PRIVATE_KEY);
    if (publicKey !== PUBLIC_KEY) throw new Error('Keys are not computed correctly');
  }

  private async checkRelay(): Promise<void> {
    const { address } = this.needs.operator.endpoints.publicRelay;
    const socket = await this.needs.openSocket(address);
    const answer = new Promise<void>((resolve, reject) => {
      socket.onopen = () => socket.send(JSON.stringify(['PING', crypto.randomUUID()]));
      socket.onmessage = () => resolve();
      socket.onclose = () => reject(new Error(`Nobody answers at ${address}`));
    });
    return answer.finally(() => socket.close());
  }
}

function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const late = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error('No answer yet')), PATIENCE);
  });
  return Promise.race([answer, late]);
}

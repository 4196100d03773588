import type { MlsEngine } from '../../mls/MlsEngine.ts';
import type { Signer } from '../../nostr/Signer.ts';
import { inTime } from '../../platform/threads/inTime.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';
import type { CircleStorage } from '../common/database/CircleStorage.ts';
import { DBISAR } from '../common/database/DBISAR.ts';
import { getDatabaseName } from '../common/database/getDatabaseName.ts';
import { AboutRelays } from '../common/network/AboutRelays.ts';
import { CatchUp } from '../common/network/CatchUp.ts';
import { Connect } from '../common/network/Connect.ts';
import { EventCache } from '../common/network/EventCache.ts';
import { RunningWork } from '../common/thread/RunningWork.ts';
import { coreSchema } from '../coreSchema.ts';
import type { CircleEntry } from './CircleEntry.ts';
import { isPaidRelay } from './hosted/isPaidRelay.ts';

const PATIENCE = 5000;
const LONGEST_GOODBYE = 1000;

/** One user's stay in one circle: what every service of it works with, and what ends when the user leaves. */
export class OpenCircle {
  readonly work = new RunningWork();
  readonly needs: CoreNeeds;
  readonly id: string;
  readonly relay: string;
  readonly signer: Signer;
  readonly database: DBISAR;
  readonly engine: MlsEngine;
  readonly eventCache: EventCache;
  readonly aboutRelays: AboutRelays;
  readonly connect: Connect;
  readonly catchUp: CatchUp;
  /** What has to be sent before the connections close, such as the end of a call. */
  lastWord: Promise<unknown> = Promise.resolve();

  static async open(config: CircleEntry): Promise<OpenCircle> {
    const { needs, signer, circleId, databaseKey } = config;
    const name = getDatabaseName(signer.publicKey, circleId);
    return new OpenCircle(config, await needs.openStorage(name, databaseKey, coreSchema));
  }

  private constructor(config: CircleEntry, storage: CircleStorage) {
    this.needs = config.needs;
    this.id = config.circleId;
    this.relay = config.circleRelayUrl;
    this.signer = config.signer;
    this.database = new DBISAR(storage.database);
    this.engine = storage.engine;
    this.eventCache = new EventCache(this.database);
    this.aboutRelays = new AboutRelays(config.needs, this.work);
    this.connect = new Connect({
      openSocket: config.needs.openSocket,
      readFrames: config.needs.nostr.readFrames,
      signer: config.signer,
      eventCache: this.eventCache,
      aboutRelays: this.aboutRelays,
      work: this.work,
    });
    this.catchUp = new CatchUp(this.connect, this.database, this.work);
  }

  /** Without a relay there are only people nearby: they take nothing but texts, and know nobody's key. */
  get hasRelay(): boolean {
    return this.relay !== '';
  }

  /** Whether the circle belongs to the operator's service. */
  get isHosted(): boolean {
    return isPaidRelay(this.relay, this.needs.operator);
  }

  /** Call it before the first relay is connected. */
  async load(): Promise<void> {
    await Promise.all([this.eventCache.loadAllEventsFromDB(), this.catchUp.loadMarks()]);
  }

  /** Work for this circle that goes on afterwards fails with a ClosedError. */
  async close(): Promise<void> {
    await inTime(this.lastWord, LONGEST_GOODBYE);
    this.connect.closeAllConnects();
    await this.work.end(PATIENCE);
    await this.database.closeDatabase();
  }
}

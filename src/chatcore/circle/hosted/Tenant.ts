import { KeySigner } from '../../../nostr/signers/KeySigner.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { isManagementAnswer } from '../../common/network/connect/managementAnswer.ts';
import type { AccountCircle } from '../AccountCircle.ts';
import type { OpenCircle } from '../OpenCircle.ts';
import {
  type CircleLoss,
  LossReports,
  lossInMembers,
  lossInRefusal,
  UNTIL_BELIEVED,
} from './CircleLoss.ts';
import type { CircleMemberService } from './CircleMemberService.ts';
import type { TenantInfo } from './TenantInfo.ts';

/** In milliseconds. The pause doubles each time there is a new reason to ask: some relays refuse everything. */
const FIRST_PAUSE = 1000;
/** In milliseconds. The service is also asked without a reason: a relay may refuse nothing to people who were removed. */
const ROUTINE = 5 * 60_000;

export interface TenantCallBacks {
  /** The service for hosted circles has told something about this one. */
  tenantInfoCallBack(info: TenantInfo): void;
  /** Once for each stay: the circle is no longer there, or no longer for this user. What is stored of it stays. */
  circleLostCallBack(reason: CircleLoss): void;
}

/**
 * Finds out what becomes of a hosted circle while the user is in it. Only the service knows: when the circle's relay
 * refuses something, that is a reason to ask. Of other circles nothing is known.
 */
export class Tenant {
  readonly info = new ValueNotifier<TenantInfo | undefined>(undefined);
  /** What the service has told during the last minute, and the answer before that. */
  private answers: { info: TenantInfo; time: number }[] = [];
  private readonly lossReports = new LossReports((pause) => this.askIn(pause));
  private isInDoubt = false;
  private isAsking = false;

  constructor(
    private readonly circle: OpenCircle,
    private readonly record: AccountCircle,
    private readonly members: CircleMemberService,
    private readonly callBacks: TenantCallBacks,
  ) {
    const { connect, relay: ownRelay } = circle;
    connect.relayOkErrorHandler = (_, relay) => {
      if (relay === ownRelay) this.makeSure();
    };
    connect.noticeCallBack = (notice, relay) => {
      if (relay !== ownRelay) return;
      if (isManagementAnswer(notice)) members.receive(notice);
      else this.makeSure();
    };
  }

  /** Whether the circle belongs to the signed-in user. */
  get isAdministrator(): boolean {
    return this.info.value?.tenantAdminPubkey.toLowerCase() === this.circle.signer.publicKey;
  }

  /**
   * Returns whether somebody is no longer in the circle. The service may be wrong for a moment, so it has to say so again a
   * minute later.
   */
  isGone(pubkey: string): boolean {
    const [first, last] = [this.answers[0], this.answers.at(-1)];
    if (!first || !last || last.time - first.time < UNTIL_BELIEVED) return false;
    return this.answers.every(({ info }) => lossInMembers(info, pubkey));
  }

  async init(): Promise<void> {
    const stored = await this.record.loadTenantInfoFromCircleDB();
    this.info.value = stored;
    if (stored) this.answers = [{ info: stored, time: Number.NEGATIVE_INFINITY }];
    const { signer, work } = this.circle;
    // Each question is signed. If the key is outside of the app, its owner may have to allow it each time.
    if (!this.circle.isHosted || !(signer instanceof KeySigner)) return;
    const routine = setInterval(() => this.makeSure(), ROUTINE);
    work.hasLeft.then(() => clearInterval(routine));
  }

  /** Asks the service whether the user is still a member. Calls that come together are one question. */
  makeSure(): void {
    this.isInDoubt = this.circle.isHosted;
    if (!this.isInDoubt || this.isAsking) return;
    this.isAsking = true;
    this.circle.work.start('Making sure of the circle', this.askWhileInDoubt());
  }

  /** Asks the service now. Fails when it does not answer. What was known before stays. */
  async refresh(): Promise<void> {
    if (!this.circle.isHosted) return;
    try {
      const info = await this.members.getTenantInfoForRelay();
      this.lossReports.take(undefined);
      // The service answers members only, so a list without the user is wrong.
      if (!lossInMembers(info, this.circle.signer.publicKey)) await this.take(info);
    } catch (error) {
      const reported = lossInRefusal(error);
      if (!reported) throw error;
      const loss = this.lossReports.take(reported);
      if (loss) this.callBacks.circleLostCallBack(loss);
    }
  }

  private askIn(milliseconds: number): void {
    const question = setTimeout(() => this.makeSure(), milliseconds);
    this.circle.work.hasLeft.then(() => clearTimeout(question));
  }

  private async take(info: TenantInfo): Promise<void> {
    await this.record.saveTenantInfoToCircleDB(info);
    const time = performance.now();
    const isAnybodyMissing = this.info.value?.members.some(({ pubkey }) =>
      lossInMembers(info, pubkey.toLowerCase()),
    );
    if (isAnybodyMissing) this.askIn(UNTIL_BELIEVED);
    const lastBefore = this.answers.findLastIndex((one) => time - one.time >= UNTIL_BELIEVED);
    this.answers = [...this.answers.slice(Math.max(lastBefore, 0)), { info, time }];
    this.info.value = info;
    this.callBacks.tenantInfoCallBack(info);
  }

  private async askWhileInDoubt(): Promise<void> {
    const { work } = this.circle;
    for (let pause = FIRST_PAUSE; this.isInDoubt && !work.signal.aborted; pause *= 2) {
      this.isInDoubt = false;
      const asking = this.refresh();
      work.start('Asking about the circle', asking);
      await Promise.allSettled([asking]);
      await inTime(work.hasLeft, Math.min(pause, ROUTINE));
    }
    this.isAsking = false;
  }
}

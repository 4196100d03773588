import type { OKEvent } from '../../../nostr/OKEvent.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { AccountCircle } from '../AccountCircle.ts';
import type { OpenCircle } from '../OpenCircle.ts';
import type { CircleMemberService } from './CircleMemberService.ts';
import { isPaidRelay } from './isPaidRelay.ts';
import type { TenantInfo } from './TenantInfo.ts';

export interface TenantCallBacks {
  /** The service for hosted circles has told something about this one. */
  tenantInfoCallBack(info: TenantInfo): void;
  /** The circle is no longer there, or no longer for this user. */
  circleLostCallBack(reason: CircleLoss): void;
}

export const CircleLoss = { deleted: 'deleted', removed: 'removed' } as const;
export type CircleLoss = (typeof CircleLoss)[keyof typeof CircleLoss];

/** What becomes of a hosted circle while the user is in it. Of other circles nothing is known. */
export class Tenant {
  readonly info = new ValueNotifier<TenantInfo | undefined>(undefined);
  private readonly isHosted: boolean;

  constructor(
    private readonly circle: OpenCircle,
    private readonly record: AccountCircle,
    private readonly members: CircleMemberService,
    private readonly callBacks: TenantCallBacks,
  ) {
    this.isHosted = isPaidRelay(circle.relay, circle.needs.operator);
    circle.connect.relayOkErrorHandler = (result, relay) => {
      if (this.isHosted && relay === circle.relay) this.refused(result);
    };
  }

  /** Whether the circle belongs to the signed-in user. */
  get isAdministrator(): boolean {
    return this.info.value?.tenantAdminPubkey.toLowerCase() === this.circle.signer.publicKey;
  }

  async init(): Promise<void> {
    this.info.value = await this.record.loadTenantInfoFromCircleDB();
  }

  /** Asks the service again. Fails when the service does not answer. What was known before stays. */
  async refresh(): Promise<void> {
    if (!this.isHosted) return;
    try {
      const info = await this.members.getTenantInfoForRelay();
      await this.record.saveTenantInfoToCircleDB(info);
      this.info.value = info;
      this.callBacks.tenantInfoCallBack(info);
    } catch (error) {
      if (!String(error).includes('TENANT_NOT_FOUND')) throw error;
      this.callBacks.circleLostCallBack(CircleLoss.deleted);
    }
  }

  private refused({ message }: OKEvent): void {
    const reason = message.toLowerCase();
    if (reason.includes('tenant not found')) {
      this.callBacks.circleLostCallBack(CircleLoss.deleted);
    } else if (reason.includes('not a member of this tenant')) {
      this.callBacks.circleLostCallBack(CircleLoss.removed);
    }
  }
}

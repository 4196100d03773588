import { ServiceRefusal } from './CircleRequest.ts';
import type { TenantInfo } from './TenantInfo.ts';

/** Why a hosted circle is no longer there for this user. */
export const CircleLoss = { deleted: 'deleted', removed: 'removed' } as const;
export type CircleLoss = (typeof CircleLoss)[keyof typeof CircleLoss];

/** By the codes of the circle's service. */
const losses = new Map<string, CircleLoss>([
  ['TENANT_NOT_FOUND', CircleLoss.deleted],
  ['NOT_A_MEMBER', CircleLoss.removed],
]);

/** In milliseconds: how long after its first answer the service has to say the same again. */
export const UNTIL_BELIEVED = 60_000;

/**
 * Decides when a circle counts as lost: when its service says so in its own code, and again a minute later. What a
 * relay refuses, and who is missing in a list of members, is no loss. Only people delete chats: they are told, and asked.
 */
export class LossReports {
  private firstTime: number | undefined;
  private isBelieved = false;

  /** `askAgain` has the service asked once more. */
  constructor(private readonly askAgain: (milliseconds: number) => void) {}

  /** Takes what the service has answered. Returns a loss once, when it is certain. */
  take(loss: CircleLoss | undefined): CircleLoss | undefined {
    if (!loss) {
      this.firstTime = undefined;
    } else if (this.firstTime === undefined) {
      this.firstTime = performance.now();
      this.askAgain(UNTIL_BELIEVED);
    } else if (!this.isBelieved && performance.now() - this.firstTime >= UNTIL_BELIEVED) {
      this.isBelieved = true;
      return loss;
    }
    return undefined;
  }
}

/** Returns nothing unless the service itself has refused a request, and says in its code that there is a loss. */
export function lossInRefusal(refusal: unknown): CircleLoss | undefined {
  const isRefusal = refusal instanceof ServiceRefusal && refusal.status < 500;
  return isRefusal ? losses.get(refusal.code) : undefined;
}

/** Returns nothing unless all members are named and this one is not: the service may name only some of them. */
export function lossInMembers(info: TenantInfo, member: string): CircleLoss | undefined {
  const named = [info.tenantAdminPubkey, ...info.members.map(({ pubkey }) => pubkey)];
  const areAllNamed = info.currentMembers > 0 && info.members.length >= info.currentMembers;
  const isNamed = named.some((pubkey) => pubkey.toLowerCase() === member);
  return areAllNamed && !isNamed ? CircleLoss.removed : undefined;
}

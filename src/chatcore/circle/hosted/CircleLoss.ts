import type { TenantInfo } from './TenantInfo.ts';

/** Why a hosted circle is no longer there for this user. */
export const CircleLoss = { deleted: 'deleted', removed: 'removed' } as const;
export type CircleLoss = (typeof CircleLoss)[keyof typeof CircleLoss];

/** Returns nothing unless the service is clear about it: everything that is stored of a lost circle is deleted. */
export function lossInRefusal(refusal: unknown): CircleLoss | undefined {
  const reason = String(refusal).toLowerCase().replaceAll('_', ' ');
  if (reason.includes('tenant not found')) return CircleLoss.deleted;
  return reason.includes('not a member') ? CircleLoss.removed : undefined;
}

/** Returns nothing unless all members are named and the user is not: the service may name only some of them. */
export function lossInMembers(info: TenantInfo, user: string): CircleLoss | undefined {
  const named = [info.tenantAdminPubkey, ...info.members.map(({ pubkey }) => pubkey)];
  const areAllNamed = info.currentMembers > 0 && info.members.length >= info.currentMembers;
  const isNamed = named.some((pubkey) => pubkey.toLowerCase() === user);
  return areAllNamed && !isNamed ? CircleLoss.removed : undefined;
}

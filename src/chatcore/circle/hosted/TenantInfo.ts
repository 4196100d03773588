import { asInteger, asList, asObject, asText } from '../../../nostr/checked.ts';
import { plainName } from '../../common/plainName.ts';

/** A hosted circle, as the service that hosts it describes it. */
export interface TenantInfo {
  readonly tenantId: string;
  readonly name: string;
  readonly maxMembers: number;
  readonly currentMembers: number;
  readonly tenantAdminPubkey: string;
  readonly members: readonly TenantMember[];
}

export interface TenantMember {
  readonly pubkey: string;
  readonly role: string;
}

export const TenantInfo = {
  fromJson(json: unknown): TenantInfo {
    const info = asObject(json);
    return {
      tenantId: asText(info.tenant_id),
      name: plainName(asText(info.name)),
      maxMembers: asInteger(info.max_members),
      currentMembers: asInteger(info.current_members),
      tenantAdminPubkey: asText(info.tenant_admin_pubkey),
      members: asList(info.members ?? []).map(TenantMember.fromJson),
    };
  },
};

export const TenantMember = {
  fromJson(json: unknown): TenantMember {
    const { pubkey, role } = asObject(json);
    return { pubkey: asText(pubkey), role: asText(role) };
  },
};

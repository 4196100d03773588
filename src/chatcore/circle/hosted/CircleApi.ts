import { asInteger, asList, asObject, asText } from '../../../nostr/checked.ts';
import type { Signer } from '../../../nostr/Signer.ts';
import { CIRCLE_REQUEST, TENANT_INFORMATION } from '../../../nostr/signedKinds.ts';
import { Failure } from '../../../platform/Failure.ts';
import type { CoreNeeds } from '../../CoreNeeds.ts';
import { plainName } from '../../common/plainName.ts';
import { extractBaseUrlFromRelay } from '../relayUrls.ts';
import { CircleRequest, type Json, type RequestNeeds } from './CircleRequest.ts';
import { isPaidRelay } from './isPaidRelay.ts';
import { S3Config } from './S3Config.ts';
import { TenantInfo } from './TenantInfo.ts';

/** One of the user's hosted circles. */
export interface RelayAddressInfo {
  readonly tenantId: string;
  readonly relayUrl: string;
  readonly baseDomain: string;
  /** May be empty. */
  readonly tenantName: string;
  /** "active", "inactive", "expired" and the like, or empty. */
  readonly subscriptionStatus: string;
  /** In seconds since 1970, if it ends. */
  readonly expiresAt?: number;
}

export interface JoinWithInvitationResult {
  readonly tenantId: string;
  readonly memberPubkey: string;
  readonly role: string;
  readonly addedVia: string;
  /** Of the circle to join next. */
  readonly relayUrl: string;
}

export interface DeleteTenantFilesResult {
  readonly tenantId: string;
  readonly deletedCount: number;
  readonly totalCount: number;
}

/** What the service for hosted circles does for one user, in whatever circle they are. */
export class CircleApi {
  constructor(
    private readonly signer: Signer,
    private readonly needs: RequestNeeds & Pick<CoreNeeds, 'operator'>,
  ) {}

  /** Of any hosted circle that the user is in. */
  getTenantInfo(relayUrl: string, tenantId: string): Promise<TenantInfo> {
    const read = ({ status, data, error }: Json) => {
      if (status === 'success' && data) return TenantInfo.fromJson(data);
      throw failure('Failed to get tenant info', error);
    };
    const to = { base: extractBaseUrlFromRelay(relayUrl), kind: TENANT_INFORMATION };
    return this.post('tenant-info', [['tenant_id', tenantId]], read, to);
  }

  getRelayAddresses(): Promise<RelayAddressInfo[]> {
    return this.post('relay-address', [], ({ relays }) => asList(relays ?? []).map(readAddress));
  }

  /** Makes the user a member. Without a relay, the operator's service is asked about the code. */
  async joinWithInvitationCode(code: string, relayUrl = ''): Promise<JoinWithInvitationResult> {
    if (!code) throw new Error('Invitation code cannot be empty');
    // With the signature that is sent, another service could ask the operator's service in the user's name.
    if (relayUrl && !isPaidRelay(relayUrl, this.needs.operator))
      throw new Error('The invitation is for another service');
    const base = relayUrl ? extractBaseUrlFromRelay(relayUrl) : undefined;
    const read = (json: Json) => readJoining((json.status === 'success' && json.data) || json);
    const joining = this.post('join-with-invitation', [['invitation_code', code]], read, { base });
    return joining.catch((error: Error) => {
      if (!error.message.includes('MEMBER_LIMIT')) throw error;
      throw new Failure('FullCircleError', 'The circle takes no more members', { cause: error });
    });
  }

  /** The credentials open the circle's files for some hours. */
  getS3Credentials(tenantId: string): Promise<S3Config> {
    return this.post('s3', [['tenant_id', tenantId]], ({ success, data, error }) => {
      if (success === true && data) return S3Config.fromJson(data);
      throw failure('Failed to get S3 credentials', error);
    });
  }

  deleteTenantFiles(tenantId: string): Promise<DeleteTenantFilesResult> {
    return this.post('delete-tenant-files', [['tenant_id', tenantId]], (json) => {
      if (json.success === true && json.data) return readDeletion(json.data);
      throw failure('Failed to delete tenant files', json.error);
    });
  }

  private async post<Answer>(
    path: string,
    tags: string[][],
    read: (json: Json) => Answer,
    { base = this.needs.operator.circleApiBaseUrl, kind = CIRCLE_REQUEST } = {},
  ): Promise<Answer> {
    if (!base) throw new Error('There is no service for hosted circles');
    return CircleRequest.post(`${base}/api/${path}`, { kind, tags }, read, this.signer, this.needs);
  }
}

function failure(what: string, error: unknown): Error {
  return new Error(`${what}: ${error ?? 'Unknown error'}`);
}

function readAddress(json: unknown): RelayAddressInfo {
  const { tenant_id, relay_url, base_domain, tenant_name, subscription_status, expires_at } =
    asObject(json);
  return {
    tenantId: asText(tenant_id),
    relayUrl: asText(relay_url),
    baseDomain: asText(base_domain),
    tenantName: plainName(asText(tenant_name)),
    subscriptionStatus: asText(subscription_status ?? ''),
    expiresAt: expires_at == null ? undefined : asInteger(expires_at),
  };
}

function readJoining(json: unknown): JoinWithInvitationResult {
  const { tenant_id, member_pubkey, role, added_via, relay_url } = asObject(json);
  return {
    tenantId: asText(tenant_id),
    memberPubkey: asText(member_pubkey),
    role: asText(role),
    addedVia: asText(added_via),
    relayUrl: asText(relay_url),
  };
}

function readDeletion(json: unknown): DeleteTenantFilesResult {
  const { tenant_id, deleted_count, total_count } = asObject(json);
  return {
    tenantId: asText(tenant_id),
    deletedCount: asInteger(deleted_count),
    totalCount: asInteger(total_count),
  };
}

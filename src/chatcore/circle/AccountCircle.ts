import { parseJson } from '../../nostr/checked.ts';
import { Records } from '../common/database/Records.ts';
import { newRecord } from '../common/database/recordType.ts';
import { CircleDBISAR } from './CircleDBISAR.ts';
import { S3Config } from './hosted/S3Config.ts';
import type { TenantInfo } from './hosted/TenantInfo.ts';
import type { OpenCircle } from './OpenCircle.ts';

/** What is known about the circle itself, also without a connection. */
export class AccountCircle {
  private readonly records: Records<typeof CircleDBISAR.fields>;

  constructor(private readonly circle: OpenCircle) {
    this.records = new Records(circle.database, CircleDBISAR);
  }

  /** Returns nothing before the service for hosted circles has told something about this one. */
  getCircle(): Promise<CircleDBISAR | undefined> {
    return this.records.get(this.circle.id);
  }

  async saveTenantInfoToCircleDB(info: TenantInfo): Promise<void> {
    const { id } = this.circle;
    await this.records.add(newRecord(CircleDBISAR, { circleId: id, name: info.name }));
    await this.records.change(id, {
      tenantId: info.tenantId,
      tenantAdminPubkey: info.tenantAdminPubkey,
      maxMembers: info.maxMembers,
      currentMembers: info.currentMembers,
      tenantName: info.name,
      memberPubkeys: info.members.map(({ pubkey }) => pubkey),
    });
  }

  /** Returns what was saved last. */
  async loadTenantInfoFromCircleDB(): Promise<TenantInfo | undefined> {
    const circle = await this.getCircle();
    if (!circle?.tenantId) return undefined;
    const { tenantAdminPubkey = '' } = circle;
    const roleOf = (pubkey: string) => (pubkey === tenantAdminPubkey ? 'admin' : 'member');
    return {
      tenantId: circle.tenantId,
      name: circle.tenantName ?? '',
      maxMembers: circle.maxMembers ?? 0,
      currentMembers: circle.currentMembers ?? 0,
      tenantAdminPubkey,
      members: circle.memberPubkeys.map((pubkey) => ({ pubkey, role: roleOf(pubkey) })),
    };
  }

  /** Returns whether they were kept: only a hosted circle has a place for them. */
  async saveS3ConfigToCircleDB(config: S3Config): Promise<boolean> {
    const s3ConfigJson = JSON.stringify(S3Config.toJson(config));
    return (await this.records.change(this.circle.id, { s3ConfigJson })) !== undefined;
  }

  /** Returns nothing when there are none, or when they cannot be read: the service gives new ones at any time. */
  async loadS3ConfigFromCircleDB(): Promise<S3Config | undefined> {
    const circle = await this.getCircle();
    if (!circle?.s3ConfigJson) return undefined;
    try {
      return S3Config.fromJson(parseJson(circle.s3ConfigJson));
    } catch {
      return undefined;
    }
  }
}

import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import type { S3Config } from '../../chatcore/circle/hosted/S3Config.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';

const MARGIN = 300;

/** The keys to the storage of a hosted circle. They last for some hours, and are renewed before they run out. */
export class S3Credentials {
  private renewal: Promise<S3Config | undefined> | undefined;

  constructor(private readonly core: ChatCoreManager) {}

  /** Returns nothing when the circle has no storage of its own. */
  async current(): Promise<S3Config | undefined> {
    const stored = await this.core.accountCircle.loadS3ConfigFromCircleDB();
    if ((stored && !isS3ConfigExpired(stored)) || !this.core.circle.isHosted) return stored;
    // Ten pictures that need new keys cause one request.
    this.renewal ??= this.renew().finally(() => {
      this.renewal = undefined;
    });
    return (await this.renewal) ?? stored;
  }

  private async renew(): Promise<S3Config | undefined> {
    const { accountCircle, circle, tenant } = this.core;
    try {
      // Right after the user has joined, the service may not have named the tenant yet.
      if (!tenant.info.value) await tenant.refresh();
      const tenantId = (await accountCircle.getCircle())?.tenantId;
      if (!tenantId) return undefined;
      const config = await new CircleApi(circle.signer, circle.needs).getS3Credentials(tenantId);
      await accountCircle.saveS3ConfigToCircleDB(config).catch(console.error);
      return config;
    } catch (error) {
      console.warn('Failed to fetch S3 config from API:', error);
      return undefined;
    }
  }
}

function isS3ConfigExpired({ expiration }: S3Config): boolean {
  return expiration !== undefined && expiration - currentUnixTimestampSeconds() <= MARGIN;
}

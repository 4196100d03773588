import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CircleApi } from '../../chatcore/circle/hosted/CircleApi.ts';
import { isPaidRelay } from '../../chatcore/circle/hosted/isPaidRelay.ts';
import type { S3Config } from '../../chatcore/circle/hosted/S3Config.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';

const MARGIN = 300;

/** What opens the files of a hosted circle. It lasts for some hours, and is renewed before it runs out. */
export class S3Credentials {
  private renewal: Promise<S3Config | undefined> | undefined;

  constructor(private readonly core: ChatCoreManager) {}

  /** Nothing where the circle has no files of its own. */
  async current(): Promise<S3Config | undefined> {
    const stored = await this.core.accountCircle.loadS3ConfigFromCircleDB();
    const { relay, needs } = this.core.circle;
    if ((stored && !isS3ConfigExpired(stored)) || !isPaidRelay(relay, needs.operator))
      return stored;
    // Ten pictures that need new ones ask once.
    this.renewal ??= this.renew().finally(() => {
      this.renewal = undefined;
    });
    return (await this.renewal) ?? stored;
  }

  private async renew(): Promise<S3Config | undefined> {
    const { accountCircle, circle, tenant } = this.core;
    try {
      // Whoever has just come in for the first time may be quicker than the service.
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

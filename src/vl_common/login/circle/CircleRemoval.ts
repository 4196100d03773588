import type { Circle } from '../../../chatcore/circle/Circle.ts';
import { CircleApi } from '../../../chatcore/circle/hosted/CircleApi.ts';
import { CircleLoss, lossInRefusal } from '../../../chatcore/circle/hosted/CircleLoss.ts';
import { isPaidRelay } from '../../../chatcore/circle/hosted/isPaidRelay.ts';
import type { TenantInfo } from '../../../chatcore/circle/hosted/TenantInfo.ts';
import { extractTenantIdFromRelay } from '../../../chatcore/circle/relayUrls.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import type { CurrentLogin } from '../CurrentLogin.ts';
import type { LoginNeeds } from '../LoginNeeds.ts';
import type { CircleLogin } from './CircleLogin.ts';

const LONGEST_WAIT = 10_000;

/** Taking a circle off this device. A hosted one ends for everybody when its administrator does so. */
export class CircleRemoval {
  constructor(
    private readonly needs: LoginNeeds,
    private readonly current: CurrentLogin,
    private readonly circles: CircleLogin,
  ) {}

  /** Answers whether it is gone. Fails when its service has not ended it: then nothing is deleted. */
  async deleteCircle(circleId: string): Promise<boolean> {
    const circle = this.find(circleId);
    if (!circle) return false;
    if (await this.isAdministrator(circle)) await this.deleteTenant(circle);
    return this.removeCircle(circle);
  }

  /** The others in the circle never notice. Answers whether it is gone. */
  async removeFromDevice(circleId: string): Promise<boolean> {
    const circle = this.find(circleId);
    return circle !== undefined && this.removeCircle(circle);
  }

  /** The first of the others takes its place. If that cannot be entered, the user stays and nothing is deleted. */
  async removeCircle(circle: Circle): Promise<boolean> {
    const next = this.current.account.circles.find(({ id }) => id !== circle.id);
    if (this.isIn(circle)) {
      if (next) await this.circles.switchTo(next.id).catch(console.error);
      else await this.circles.leave();
    }
    return !this.isIn(circle) && this.circles.delete(circle.id);
  }

  private isIn({ id }: Circle): boolean {
    return this.current.state.value.circle?.id === id;
  }

  private find(circleId: string): Circle | undefined {
    return this.current.account.circles.find(({ id }) => id === circleId);
  }

  /** Fails when nobody knows it: the others would go on in a circle that nobody looks after. */
  private async isAdministrator(circle: Circle): Promise<boolean> {
    if (!isPaidRelay(circle.relayUrl, this.needs.core.operator)) return false;
    const known = this.isIn(circle) ? this.current.state.value.core?.tenant.info.value : undefined;
    try {
      const { tenantAdminPubkey } = known ?? (await this.askForTenant(circle));
      if (!tenantAdminPubkey) throw new Error('The service names no administrator');
      return tenantAdminPubkey.toLowerCase() === this.current.account.pubkey;
    } catch (error) {
      if (lossInRefusal(error)) return false;
      throw error;
    }
  }

  private async askForTenant({ relayUrl }: Circle): Promise<TenantInfo> {
    const { signer } = this.current.state.value;
    const tenantId = extractTenantIdFromRelay(relayUrl);
    if (!signer || !tenantId) throw new Error(`Nobody knows whose circle this is: ${relayUrl}`);
    return new CircleApi(signer, this.needs.core).getTenantInfo(relayUrl, tenantId);
  }

  /** Deletes a hosted circle for everybody. The circle's own relay has to hear it. */
  private async deleteTenant(circle: Circle): Promise<void> {
    const last = this.current.state.value.circle;
    if (!this.isIn(circle)) await this.circles.switchTo(circle.id);
    try {
      const { core } = this.current.state.value;
      const relay = circle.relayUrl;
      if (core) await inTime(core.circle.connect.waitForRelayConnection({ relay }), LONGEST_WAIT);
      await core?.circleMembers.deleteTenant();
    } catch (error) {
      // The answer to an earlier request may have been lost.
      if (lossInRefusal(error) !== CircleLoss.deleted) throw error;
    } finally {
      if (last && !this.isIn(last)) await this.circles.switchTo(last.id);
    }
  }
}

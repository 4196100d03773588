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

/** Deletes circles from this device. A hosted one ends for all members when its administrator deletes it. */
export class CircleRemoval {
  constructor(
    private readonly needs: LoginNeeds,
    private readonly current: CurrentLogin,
    private readonly circles: CircleLogin,
  ) {}

  /** Returns whether the circle is gone. Fails when its service has not ended it: then nothing is deleted. */
  async deleteCircle(circleId: string): Promise<boolean> {
    const circle = this.find(circleId);
    if (!circle) return false;
    if (await this.isAdministrator(circle)) await this.deleteTenant(circle);
    return this.removeCircle(circle);
  }

  /** Deletes the circle on this device only. Returns whether it is gone. */
  async removeFromDevice(circleId: string): Promise<boolean> {
    const circle = this.find(circleId);
    return circle !== undefined && this.removeCircle(circle);
  }

  /** Deletes a circle. If the user is in it, they enter another one first; if that fails, nothing is deleted. */
  private async removeCircle(circle: Circle): Promise<boolean> {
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

  /** Whether the user is the administrator. Fails when that is unknown: the members could be left without one. */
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

  private async hasEnded(circle: Circle): Promise<boolean> {
    const refusal = await this.askForTenant(circle).catch((error: unknown) => error);
    return lossInRefusal(refusal) === CircleLoss.deleted;
  }

  private async askForTenant({ relayUrl }: Circle): Promise<TenantInfo> {
    const { signer } = this.current.state.value;
    const tenantId = extractTenantIdFromRelay(relayUrl);
    if (!signer || !tenantId) throw new Error(`Nobody knows whose circle this is: ${relayUrl}`);
    return new CircleApi(signer, this.needs.core).getTenantInfo(relayUrl, tenantId);
  }

  /** Ends a hosted circle for all members. The user has to be in it, since the request goes to its own relay. */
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
      if (!(await this.hasEnded(circle))) throw error;
    } finally {
      if (last && !this.isIn(last)) await this.circles.switchTo(last.id);
    }
  }
}

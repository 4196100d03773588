import type { CoreNeeds } from '../../../chatcore/CoreNeeds.ts';
import type { Circle } from '../../../chatcore/circle/Circle.ts';
import { CircleApi, type RelayAddressInfo } from '../../../chatcore/circle/hosted/CircleApi.ts';
import { isPaidRelay } from '../../../chatcore/circle/hosted/isPaidRelay.ts';
import { isSameRelay } from '../../../chatcore/circle/relayUrls.ts';
import { plainName } from '../../../chatcore/common/plainName.ts';
import { Failure } from '../../../platform/Failure.ts';
import { LoginType } from '../account/AccountModel.ts';
import type { CurrentLogin } from '../CurrentLogin.ts';

/** Changes the names and invitation codes of the user's circles. */
export class CircleService {
  constructor(
    private readonly needs: Pick<CoreNeeds, 'httpFetch' | 'operator'>,
    private readonly current: CurrentLogin,
  ) {}

  /** Renames a circle, a hosted one only for its administrator. Fails when the name is empty or taken. */
  async updateCircleName(circleId: string, newName: string): Promise<void> {
    const name = plainName(newName);
    const circle = this.find(circleId);
    if (!name) throw new Failure('EmptyInputError', 'Circle name cannot be empty');
    const isTaken = ({ id, name: other }: Circle) =>
      id !== circleId && other.toLowerCase() === name.toLowerCase();
    if (this.current.account.circles.some(isTaken)) {
      throw new Failure('TakenNameError', `Circle name "${name}" already exists`);
    }
    if (isPaidRelay(circle.relayUrl, this.needs.operator)) await this.renameTenant(circle, name);
    await this.current.saveCircle({ ...circle, name });
  }

  /** Takes over a new code, also when it cannot be stored: the old one does not work any more. */
  async updateInvitationCode(circleId: string, invitationCode: string): Promise<void> {
    const circle = { ...this.find(circleId), invitationCode };
    this.current.publishCircle(circle);
    await this.current.saveCircle(circle);
  }

  /** Returns the service's names of hosted circles. Empty with a signer, which would have to ask the user. */
  async fetchRemoteCircleInfo(): Promise<RelayAddressInfo[]> {
    const { account, signer } = this.current.state.value;
    const isHosted = ({ relayUrl }: Circle) => isPaidRelay(relayUrl, this.needs.operator);
    if (!signer || account?.loginType !== LoginType.nesc) return [];
    if (!account.circles.some(isHosted)) return [];
    return new CircleApi(signer, this.needs).getRelayAddresses();
  }

  async takeRemoteName(relayUrl: string, name: string): Promise<void> {
    const circle = this.current.account.circles.find((known) =>
      isSameRelay(known.relayUrl, relayUrl),
    );
    if (circle && name && name !== circle.name) await this.current.saveCircle({ ...circle, name });
  }

  /** Renames a hosted circle for all members. The user has to be in it, since the request goes to its own relay. */
  private async renameTenant({ id }: Circle, name: string): Promise<void> {
    const { circle, core } = this.current.state.value;
    if (circle?.id !== id || !core) throw new Error('The user is in another circle');
    try {
      await core.circleMembers.updateTenant(name);
    } finally {
      core.tenant.makeSure(); // also after a failure: perhaps only the answer was lost
    }
  }

  private find(circleId: string): Circle {
    const circle = this.current.account.circles.find(({ id }) => id === circleId);
    if (circle) return circle;
    throw new Error('Circle not found');
  }
}

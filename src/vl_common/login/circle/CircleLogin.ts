import type { StayCallBacks } from '../../../chatcore/CoreCallBacks.ts';
import { Circle, CircleCategory, CircleType } from '../../../chatcore/circle/Circle.ts';
import { isPaidRelay } from '../../../chatcore/circle/hosted/isPaidRelay.ts';
import { isSameRelay } from '../../../chatcore/circle/relayUrls.ts';
import { Failure } from '../../../platform/Failure.ts';
import { TorNetworkHelper } from '../../network/TorNetworkHelper.ts';
import type { Observers } from '../../utils/Observers.ts';
import type { CurrentLogin } from '../CurrentLogin.ts';
import { LoginFailure, LoginFailureType } from '../LoginFailure.ts';
import type { LoginManagerObserver } from '../LoginManagerObserver.ts';
import type { LoginNeeds } from '../LoginNeeds.ts';

const { errorEnvironment, circleDbFailed } = LoginFailureType;

/** Enters and leaves circles. The user is in one with all of its services, or in none. */
export class CircleLogin {
  constructor(
    private readonly needs: LoginNeeds,
    private readonly current: CurrentLogin,
    private readonly observers: Observers<LoginManagerObserver>,
    private readonly stayCallBacks: (circle: Circle) => StayCallBacks,
  ) {}

  async enterLast(): Promise<void> {
    await this.finishRemoval();
    const { circles, lastLoginCircleId } = this.current.account;
    const last = circles.find(({ id }) => id === lastLoginCircleId);
    if (!last) return;
    this.current.publish({ circle: last });
    if (await this.enter(last)) this.current.publish({ circle: undefined });
  }

  /** When the circle cannot be entered the user is back in the one before. Throws LoginFailure. */
  async switchTo(circleId: string): Promise<void> {
    const circle = this.current.account.circles.find(({ id }) => id === circleId);
    if (!circle) {
      throw new LoginFailure(errorEnvironment, 'Circle not found in account', { circleId });
    }
    const last = this.current.state.value.circle;
    await this.end();
    const cause = await this.enter(circle);
    if (!cause) return;
    const isBack = last && !(await this.enter(last));
    if (!isBack) this.current.publish({ circle: undefined });
    throw new LoginFailure(circleDbFailed, 'Login circle failed', { circleId, cause });
  }

  /** Enters the circle of a relay. Returns whether it is new to the account. Throws LoginFailure. */
  async join(relayUrl: string, type: CircleType): Promise<boolean> {
    const { circles } = this.current.account;
    const isMeant = (circle: Circle) =>
      circle.type === type && isSameRelay(circle.relayUrl, relayUrl);
    const known = circles.find(isMeant);
    if (known) {
      await this.switchTo(known.id);
      return false;
    }
    try {
      await this.joinNew(this.newCircle(relayUrl, type));
      return true;
    } catch (error) {
      throw LoginFailure.from(error, 'Failed to join circle', circleDbFailed);
    }
  }

  async leave(): Promise<void> {
    await this.end();
    this.current.publish({ circle: undefined });
  }

  /** Deletes a circle that the user has left, with everything that is stored in it. Returns whether nothing is left. */
  async delete(circleId: string): Promise<boolean> {
    const { pubkey } = this.current.account;
    await this.current.updateAccount({ removedCircleId: circleId }).catch(console.error);
    const isDeleted = await this.needs.paths.deleteCircleFolder(pubkey, circleId);
    if (isDeleted) await this.current.removeCircle(circleId);
    else await this.current.updateAccount({ removedCircleId: undefined }); // the circle can still be used
    return isDeleted;
  }

  /** Finishes a removal during which the app has ended: otherwise the circle would be there without its chats. */
  private async finishRemoval(): Promise<void> {
    const { circles, removedCircleId } = this.current.account;
    const removed = circles.find(({ id }) => id === removedCircleId);
    if (removed) await this.delete(removed.id);
  }

  private newCircle(relayUrl: string, type: CircleType): Circle {
    const { openRadio, operator } = this.needs.core;
    if (type === CircleType.meshchat) {
      if (!openRadio) throw new Failure('NoMeshError', 'This device has no radio');
      return Circle.from({ name: 'meshchat', relayUrl, type });
    }
    const isHosted = isPaidRelay(relayUrl, operator);
    const category = isHosted ? CircleCategory.paid : CircleCategory.custom;
    return Circle.from({ name: this.nameFor(relayUrl), relayUrl, category });
  }

  /** Where another circle has the short name already, people tell them apart by the whole address. */
  private nameFor(relayUrl: string): string {
    const name = nameOf(relayUrl);
    const isTaken = this.current.account.circles.some((circle) => circle.name === name);
    return isTaken ? relayUrl.replace(/^\w+:\/\/|\/$/g, '') : name;
  }

  private async joinNew(circle: Circle): Promise<void> {
    await this.current.saveCircle(circle);
    try {
      await this.switchTo(circle.id);
    } catch (error) {
      await this.needs.paths.deleteCircleFolder(this.current.account.pubkey, circle.id);
      await this.current.removeCircle(circle.id);
      throw error;
    }
  }

  /** Returns the error that has prevented it, or nothing when the user is in the circle now. */
  private async enter(circle: Circle): Promise<unknown> {
    try {
      const core = await this.startCore(circle);
      this.current.publish({ circle, core });
    } catch (error) {
      console.error('The circle cannot be entered:', error);
      this.observers.tell('onCircleChange', false);
      return error;
    }
    this.observers.tell('onCircleChange', true);
    await this.current.updateAccount({ lastLoginCircleId: circle.id }).catch(console.error);
    return undefined;
  }

  private async startCore(circle: Circle) {
    const { callBacks, core: needs, keys, tor } = this.needs;
    const { signer } = this.current.state.value;
    if (!signer) throw new Error('Nobody is signed in.');
    if (TorNetworkHelper.isOnionUrl(circle.relayUrl)) tor.initialize().catch(console.error);
    // Large, and not needed before somebody enters a circle.
    const { ChatCoreManager } = await import('../../../chatcore/ChatCoreManager.ts');
    return ChatCoreManager.initChatCoreWithConfig({
      needs,
      callBacks: { ...callBacks, stay: this.stayCallBacks(circle) },
      signer,
      circleId: circle.id,
      circleRelayUrl: circle.relayUrl,
      databaseKey: await keys.getKey(),
    });
  }

  /** Ends the services of the circle. It stays the current one until another is entered. */
  private async end(): Promise<void> {
    const { account, circle, core } = this.current.state.value;
    if (core) this.current.publish({ core: undefined });
    await this.needs.lastChats.forget();
    if (!account || !circle || !core) return;
    await core.circle.close().catch((error) => {
      console.error('Not everything in the circle could be saved:', error);
    });
    this.needs.paths.clearCircleTempFolder(account.pubkey, circle.id).catch(console.error);
  }
}

/** "chat" for "wss://relay.chat.example". */
function nameOf(relayUrl: string): string {
  const { hostname } = new URL(relayUrl);
  const isNumeric = /^[\d.]+$|^\[/.test(hostname);
  const name = hostname.replace(/relay\.|www\./g, '').split('.')[0];
  return isNumeric || !name ? hostname : name;
}

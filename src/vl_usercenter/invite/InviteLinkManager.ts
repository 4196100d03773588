import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { InviteLink } from '../../vl_common/scheme/InviteLink.ts';
import type { VLClient } from '../../vl_common/VLApp.ts';

/** Makes the links that people send to their friends. Each fails with what went wrong. */
export class InviteLinkManager {
  constructor(
    private readonly client: Pick<VLClient, 'login' | 'needs'>,
    private readonly core: ChatCoreManager,
  ) {}

  /** Returns a link into a chat with the user. It stays the same until the invitation is reset. */
  async generateKeyPackageInviteLink(): Promise<string> {
    const { relay, signer } = this.core.circle;
    const { keyPackages } = this.core.groups;
    const { encodedKeyPackage } = await keyPackages.createPermanentKeyPackage([relay]);
    return this.write({
      type: 'oneTime',
      keypackage: encodedKeyPackage,
      pubkey: signer.publicKey,
      relay,
    });
  }

  async regenerateKeyPackageInviteLink(): Promise<void> {
    const { circle, groups } = this.core;
    await groups.keyPackages.recreatePermanentKeyPackage([circle.relay]);
  }

  /** Returns a link into a hosted circle. */
  async generateCircleInviteLink(circle: Circle): Promise<string> {
    const { account } = this.client.login.state.value;
    const known = account?.circles.find(({ id }) => id === circle.id)?.invitationCode;
    const code = known || (await this.core.circleMembers.generateInvitationCode());
    if (!known) await this.keep(circle, code);
    return this.write({ type: 'circle', code, relay: circle.relayUrl });
  }

  async regenerateCircleInviteLink(circle: Circle): Promise<void> {
    await this.keep(circle, await this.core.circleMembers.resetInvitationCode());
  }

  /** Stores a code. If that fails, the next link asks the service again. */
  private async keep({ id }: Circle, code: string): Promise<void> {
    await this.client.login.updateInvitationCode(id, code).catch(console.error);
  }

  private write(link: InviteLink): string {
    return InviteLink.write(this.client.needs.operator.webOrigin, link);
  }
}

import { Client } from '../../src/app/Client.ts';
import type { Host } from '../../src/app/Host.ts';
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import { CircleApi } from '../../src/chatcore/circle/hosted/CircleApi.ts';
import type { Operator } from '../../src/chatcore/common/config/Operator.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import type { Signer } from '../../src/nostr/Signer.ts';
import { newDevice } from './newDevice.ts';

/** Somebody signed in on a device of their own. */
export class Person {
  private constructor(
    public client: Client,
    private readonly operator: Operator,
  ) {}

  /** With a key that is known already: on another device of theirs. */
  static async signUp(
    operator: Operator,
    privateKey = generate64RandomHexChars(),
    device: Host = newDevice(),
  ): Promise<Person> {
    const client = new Client(device, operator);
    await client.login.loginWithPrivateKey(privateKey);
    return new Person(client, operator);
  }

  /** Returns the same person on another device, in no circle yet. */
  onNewDevice(): Promise<Person> {
    const { account } = this.client.login.state.value;
    return Person.signUp(this.operator, account?.privateKey);
  }

  /** The app ends, and starts again on the same device. Returns whether somebody is signed in. */
  async restartApp(operator = this.operator): Promise<boolean> {
    await this.leaveCircle();
    this.client = new Client(this.client.host, operator);
    return this.client.login.autoLogin();
  }

  /** For spies. */
  get callBacks(): Client['callBacks'] {
    return this.client.callBacks;
  }

  get signer(): Signer {
    const { signer } = this.client.login.state.value;
    if (!signer) throw new Error('Not signed in');
    return signer;
  }

  /** Of the circle that this person is in. */
  get core(): ChatCoreManager {
    const { core } = this.client.login.state.value;
    if (!core) throw new Error('Not in a circle');
    return core;
  }

  /** Returns whether the relay is connected. In a circle where this person was before, all is as it was. */
  async enterCircle(circleRelayUrl: string): Promise<boolean> {
    const { login } = this.client;
    const isConnected = new Promise<boolean>((resolve) => {
      const leave = login.addObserver({
        onCircleConnected(isConnected) {
          leave();
          resolve(isConnected);
        },
      });
    });
    await login.joinCircle(circleRelayUrl);
    return isConnected;
  }

  /** Into the hosted circle that the code is for. */
  async acceptInvitation(code: string): Promise<boolean> {
    const api = new CircleApi(this.signer, this.client.needs);
    const { relayUrl } = await api.joinWithInvitationCode(code);
    return this.enterCircle(relayUrl);
  }

  async leaveCircle(): Promise<void> {
    await this.client.login.logoutCircle();
  }
}

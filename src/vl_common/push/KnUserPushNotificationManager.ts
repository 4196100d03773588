import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { expectSuccess } from '../../nostr/expectSuccess.ts';
import type { LocalPushKit } from '../../platform/LocalPushKit.ts';
import type { PushService } from '../../platform/PushService.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { whenSeenAgain } from '../../platform/whenHidden.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { NotificationSwitches } from '../hub/NotificationSwitches.ts';
import type { VLApp } from '../VLApp.ts';

/** Switches for notices in the current circle. Only people's choices are stored: a default would undo their "off". */
export class KnUserPushNotificationManager implements NotificationSwitches {
  readonly send: ValueNotifier<boolean> | undefined;
  readonly receive: ValueNotifier<boolean> | undefined;
  private readonly pushService: PushService | undefined;
  private core: ChatCoreManager | undefined;
  /** The circle in which the push relay has accepted this device. */
  private registeredIn: ChatCoreManager | undefined;

  constructor(
    private readonly app: Pick<VLApp, 'client' | 'localized' | 'overlays'>,
    private readonly kit: LocalPushKit | undefined,
  ) {
    const { host, login, needs } = app.client;
    const { pushRelay } = needs.operator.endpoints;
    if (pushRelay) {
      this.send = new ValueNotifier(false);
      this.pushService = host.pushService;
    }
    if (kit) this.receive = new ValueNotifier(false);
    login.state.subscribe(() => this.follow());
    login.addObserver({ onLogout: () => this.stopService() });
    whenSeenAgain(() => this.checkAndUpdatePermissionStatus());
    this.follow();
  }

  get hearsWhileClosed(): boolean {
    return this.pushService !== undefined;
  }

  get allowReceiveNotification(): boolean {
    this.checkAndUpdatePermissionStatus();
    return this.receive?.value ?? false;
  }

  /** Reads the permission again: people can take it back in their browser, which doesn't tell the app. */
  checkAndUpdatePermissionStatus(): void {
    const config = this.core?.circleConfig.current.value;
    if (this.send) this.send.value = config !== undefined && config.allowSendNotification !== false;
    if (!this.receive) return;
    // Until people choose, the switch is on only if notices work: with a push service the device has to be registered.
    const isWorking = !this.pushService || this.registeredIn === this.core;
    this.receive.value = this.mayReceive && (config?.allowReceiveNotification ?? isWorking);
  }

  setAllowSendNotification(isOn: boolean): void {
    this.core?.circleConfig.saveConfig({ allowSendNotification: isOn });
    this.checkAndUpdatePermissionStatus();
  }

  async setAllowReceiveNotification(isOn: boolean): Promise<void> {
    const { core, pushService } = this;
    if (!core) return;
    if (isOn && !(await this.kit?.requestPermission()))
      return this.explain('vl_common.tips', 'vl_common.push_permission_required_hint');
    if (isOn && pushService) await this.register(core);
    core.circleConfig.saveConfig({ allowReceiveNotification: isOn });
    this.checkAndUpdatePermissionStatus();
    if (isOn && !pushService) this.registerSoon(core);
    if (!isOn) this.unregister(core);
  }

  /** Has to be called when the user has entered a circle or allowed notices. */
  begin(): void {
    if (this.core && this.mayReceive) this.registerSoon(this.core);
    this.checkAndUpdatePermissionStatus();
  }

  /**
   * Has to be called when people have decided about notices for the first time. Whoever allows them counts on them, and
   * would miss messages without a word where nothing can wake the app.
   */
  decided(): void {
    this.begin();
    if (this.mayReceive && !this.hearsWhileClosed)
      this.explain(
        'vl_usercenter.allow_receive_notification',
        'vl_usercenter.allow_receive_notification_while_open',
      );
  }

  private follow(): void {
    const { core } = this.app.client.login.state.value;
    if (core === this.core) return;
    this.core = core;
    this.begin();
  }

  private get mayReceive(): boolean {
    const isOff = this.core?.circleConfig.current.value.allowReceiveNotification === false;
    return this.core !== undefined && !isOff && this.kit?.permission === 'granted';
  }

  private registerSoon(core: ChatCoreManager): void {
    if (core.notifications.serverRelay)
      core.circle.work.start('Registering with the push relay', this.register(core));
  }

  /** Fails when the relay does not take it. */
  private async register(core: ChatCoreManager): Promise<void> {
    const { account, notifications } = core;
    const me = account.currentPubKey;
    expectSuccess(await notifications.updateNotificationDeviceId(me));
    if (!notifications.isRegistrationWanted) return; // any more
    await this.pushService?.start(notifications.serverRelay, me, (challenge) =>
      notifications.generateAuthJson(challenge),
    );
    this.registeredIn = core;
    this.checkAndUpdatePermissionStatus();
  }

  /** Ends notices on this device, also when the relay does not answer. */
  private unregister({ circle, notifications }: ChatCoreManager): void {
    this.registeredIn = undefined;
    this.stopService();
    if (notifications.serverRelay)
      circle.work.start('Leaving the push relay', notifications.removeNotification());
  }

  private stopService(): void {
    this.pushService?.stop().catch(console.error);
  }

  private explain(title: string, content: string): void {
    const { localized, overlays } = this.app;
    KnAlertDialog.show(overlays, [KnAlertAction.ok], {
      title: localized.text(title),
      content: localized.text(content),
    }).catch(console.error);
  }
}

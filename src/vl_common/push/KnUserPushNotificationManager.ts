import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { LocalPushKit } from '../../platform/LocalPushKit.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { whenSeenAgain } from '../../platform/whenHidden.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { NotificationSwitches } from '../hub/NotificationSwitches.ts';
import type { VLApp } from '../VLApp.ts';

/** The switches of whatever circle the user is in. Only what people choose is stored: a default would undo their "off". */
export class KnUserPushNotificationManager implements NotificationSwitches {
  readonly receive = new ValueNotifier(false);

  constructor(
    private readonly app: Pick<VLApp, 'client' | 'localized' | 'overlays'>,
    private readonly kit: LocalPushKit,
  ) {
    const look = () => this.checkAndUpdatePermissionStatus();
    app.client.login.state.subscribe(look);
    whenSeenAgain(look);
    look();
  }

  /** People can take the permission back in their browser, which tells nobody. */
  checkAndUpdatePermissionStatus(): void {
    const config = this.core?.circleConfig.current.value;
    const isWanted = config !== undefined && config.allowReceiveNotification !== false;
    this.receive.value = isWanted && this.kit.permission === 'granted';
  }

  get allowReceiveNotification(): boolean {
    this.checkAndUpdatePermissionStatus();
    return this.receive.value;
  }

  async setAllowReceiveNotification(isOn: boolean): Promise<void> {
    const { core } = this;
    if (!core) return;
    if (isOn && !(await this.kit.requestPermission())) return this.sayHowToAllow();
    core.circleConfig.saveConfig({ allowReceiveNotification: isOn });
    this.checkAndUpdatePermissionStatus();
  }

  private get core(): ChatCoreManager | undefined {
    return this.app.client.login.state.value.core;
  }

  private sayHowToAllow(): void {
    const { localized, overlays } = this.app;
    const title = localized.text('vl_common.tips');
    const content = localized.text('vl_common.push_permission_required_hint');
    KnAlertDialog.show(overlays, [KnAlertAction.ok], { title, content }).catch(console.error);
  }
}

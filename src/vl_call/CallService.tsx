import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { LATEST_TAP } from '../vl_common/component/overlay/Overlays.ts';
import type { CallWish } from '../vl_common/FeatureModules.ts';
import { explainFailure } from '../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { CallBar } from './CallBar.tsx';
import type { CallManager } from './CallManager.ts';
import { playSound } from './playSound.ts';

/** Shows the call that the user is in: its page, or the bar that leads back to it. */
export class CallService {
  /** Resolves when the page has closed. */
  private page: Promise<void> | undefined;

  constructor(
    private readonly app: VLApp,
    private readonly calls: CallManager,
  ) {
    const { current } = calls;
    void app.modules.registerFeatureModule('vl_call', {
      startCall: (call) => this.startCall(call),
      endCallIn: (chatId) => calls.endCallIn(chatId),
    });
    current.subscribe(() => {
      const { value: call } = current;
      if (!call) return;
      playSound(call);
      call.state.subscribe(() => {
        this.updateBar();
        if (call.isOver && call.obstacle) void this.explain(call.obstacle);
      });
      this.openPage();
    });
  }

  private async startCall({ media, peer, privateGroupId }: CallWish): Promise<void> {
    if (this.isInCall) this.openPage();
    else await this.orExplain(this.calls.startCall(media, privateGroupId, peer));
  }

  private get isInCall(): boolean {
    return this.calls.current.value?.isOver === false;
  }

  private openPage(): void {
    this.page ??= this.showPage()
      .catch(console.error) // the bar leads to it once more
      .finally(() => {
        this.page = undefined;
        this.updateBar();
      });
    this.updateBar();
  }

  /** Lies above all that is open, also dialogs and menus: people see at once who calls. */
  private async showPage(): Promise<void> {
    const { CallPage } = await import('./CallPage.tsx');
    const { current } = this.calls;
    const { overlays } = this.app;
    const accept = () => {
      overlays.holdSecondTap(LATEST_TAP); // “Hang up” may come in the place of “Accept”
      void this.orExplain(current.value?.accept());
    };
    await overlays.show<void>((close) => (
      <CallPage call$={current} accept={accept} close={close} />
    ));
  }

  private updateBar(): void {
    const { value: call } = this.calls.current;
    const isWanted = call && !call.isOver && !this.page;
    this.app.navigator.banner.value = isWanted && (
      <CallBar key={call.id} call={call} onTap={() => this.openPage()} />
    );
  }

  /** Tells people why a call could not begin, once its page has closed. */
  private async orExplain(beginning: Promise<void> | undefined): Promise<void> {
    try {
      await beginning;
    } catch (error) {
      await this.explain(error);
    }
  }

  private async explain(error: unknown): Promise<void> {
    const { localized, overlays } = this.app;
    const content = explainFailure(error, localized.text);
    await this.page;
    await KnAlertDialog.show(overlays, [KnAlertAction.ok], { title: '', content });
  }
}

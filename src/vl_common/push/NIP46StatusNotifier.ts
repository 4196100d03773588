import { NIP46ConnectionStatus } from '../../chatcore/remoteSigner/NIP46ConnectionStatus.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { CommonToast } from '../component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays, ShownOverlay } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';

/** In milliseconds. A status that lasts no longer is not shown. */
const SETTLING = 500;
const READING = 3000;

const texts = {
  [NIP46ConnectionStatus.connecting]: 'vl_common.signer_connecting',
  [NIP46ConnectionStatus.connected]: 'vl_common.signer_connected',
  [NIP46ConnectionStatus.disconnected]: 'vl_common.signer_disconnected',
  [NIP46ConnectionStatus.waitingForSigning]: 'vl_common.signer_waiting',
  [NIP46ConnectionStatus.wrongClock]: 'vl_common.check_date_and_time',
};

/** Shows people whether their remote signer is connected, if they have one. */
export class NIP46StatusNotifier {
  private status: ValueNotifier<NIP46ConnectionStatus> | undefined;
  private leaveStatus = () => {};
  private timer: ReturnType<typeof setTimeout> | undefined;
  private shown: NIP46ConnectionStatus | undefined;
  private dialog: ShownOverlay | undefined;

  constructor(
    state: ValueNotifier<LoginState>,
    private readonly overlays: Overlays,
    private readonly localized: Localized,
  ) {
    const look = () => {
      const { signer } = state.value;
      this.follow(signer && 'status' in signer ? signer.status : undefined);
    };
    state.subscribe(look);
    look();
  }

  /** Asks whether to go on with something that the signer is needed for. */
  static remoteSignerTips(
    overlays: Overlays,
    { text }: Localized,
    content: string,
  ): Promise<boolean> {
    return KnAlertDialog.confirm(overlays, {
      title: text('vl_common.tips'),
      content,
      confirmText: text('vl_common.ok'),
      barrierDismissible: false,
    });
  }

  private follow(status: ValueNotifier<NIP46ConnectionStatus> | undefined): void {
    if (status === this.status) return;
    this.leaveStatus();
    clearTimeout(this.timer);
    this.status = status;
    this.shown = undefined;
    this.leaveStatus = () => {};
    if (!status) return;
    const notify = () => {
      clearTimeout(this.timer);
      this.timer = setTimeout(() => this.show(status.value), SETTLING);
    };
    this.leaveStatus = status.subscribe(notify);
    notify();
  }

  private show(status: NIP46ConnectionStatus): void {
    const { connected, connecting, disconnected } = NIP46ConnectionStatus;
    const wasLost = this.shown === disconnected;
    // A lost connection is tried again and again, and only the first loss is shown.
    if (wasLost && (status === connecting || status === disconnected)) return;
    this.shown = status;
    this.dialog?.close();
    if (status === connected && !wasLost) return;
    const text = this.localized.text(texts[status]);
    if (status === connecting || status === connected) {
      CommonToast.show(this.overlays, text);
    } else {
      this.showDialog(text);
    }
  }

  private showDialog(content: string): void {
    const { text } = this.localized;
    const actions = [{ label: text('vl_common.confirm'), value: true }];
    const options = { title: text('vl_common.tips'), content, barrierDismissible: false };
    KnAlertDialog.show(this.overlays, actions, options).catch(console.error);
    const dialog = this.overlays.shown.value.at(-1);
    this.dialog = dialog;
    setTimeout(() => dialog?.close(), READING);
  }
}

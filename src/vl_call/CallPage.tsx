import { Dialog } from '@base-ui/react/dialog';
import { useEffect, useRef } from 'react';
import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnIconButton } from '../vl_common/component/button/KnIconButton.tsx';
import { type Close, LATEST_TAP } from '../vl_common/component/overlay/Overlays.ts';
import { useModal } from '../vl_common/component/overlay/OverlaysView.tsx';
import { useStatusBarColor } from '../vl_common/navigator/useStatusBarColor.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp, useCore } from '../vl_common/VLApp.ts';
import type { Call } from './Call.ts';
import { CallContentArea } from './CallContentArea.tsx';
import { CallControlBar } from './CallControlBar.tsx';
import styles from './CallPage.module.css';
import { useCallTime } from './useCallTime.ts';
import { useControls } from './useControls.ts';
import { useScreenOn } from './useScreenOn.ts';

/** In milliseconds: how long people can read that the call has ended. */
const FAREWELL = 500;

interface CallPageProps {
  /** It changes when both people have called at once: one call gives way to the other, and the page stays. */
  call$: ValueNotifier<Call | undefined>;
  accept: () => void;
  /** Closes the page, but does not end the call. */
  close: Close<void>;
}

export function CallPage({ call$, accept, close }: CallPageProps) {
  const text = useText();
  const call = useNotifier(call$);
  const popup = useRef<HTMLDivElement>(null);
  const { account } = useCore();
  const person = call ? getUserShowName(account.getUserNotifier(call.needs.peer).value) : '';
  const isVideo = call?.needs.media === 'video';
  const kind = text(isVideo ? 'vl_chat.video_call' : 'vl_chat.voice_call');
  /** The button that answers goes with the tap, and a screen reader would begin anywhere. */
  function answer() {
    popup.current?.focus();
    accept();
  }
  return (
    <Dialog.Root {...useModal()} disablePointerDismissal>
      <Dialog.Portal>
        <Dialog.Popup
          ref={popup}
          className={styles.page}
          data-dark
          aria-label={text('vl_common.colon', { first: kind, second: person })}
          // With the focus on a button, somebody who is typing when it rings would answer with the next key.
          initialFocus={popup}
          finalFocus={false}
        >
          {call && <ShownCall key={call.id} call={call} accept={answer} close={close} />}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

interface ShownCallProps extends Omit<CallPageProps, 'call$'> {
  call: Call;
}

function ShownCall({ call, accept, close }: ShownCallProps) {
  const text = useText();
  const time = useCallTime(call);
  const isOver = useNotifier(call.state) === 'ended';
  const controls = useControls(call);
  const { overlays } = useApp();
  const bottom = useRef<HTMLDivElement>(null);
  useStatusBarColor('#1c1c1e');
  useScreenOn(call.needs.media === 'video');

  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => {
      // Often both people hang up at once, and one of them taps late, on what lies below: it may be the line that calls
      // again. Only the circles are held, since the field for the next message may lie where the labels are.
      const buttons = bottom.current?.querySelectorAll('button') ?? [];
      for (const { firstElementChild: circle } of buttons)
        if (circle) overlays.holdSecondTap(LATEST_TAP, circle);
      close();
    }, FAREWELL);
    return () => clearTimeout(timer);
  }, [isOver, overlays, close]);

  /** The bar that leads back to this page, or another page's "Back", comes where this button was. */
  function leave() {
    overlays.holdSecondTap();
    close();
  }

  return (
    <>
      <CallContentArea call={call} onPictureTap={controls.toggle} onMouseMove={controls.show} />
      <div className={`${styles.top} ${controls.areShown ? '' : styles.hidden}`}>
        <KnIconButton icon="icon_arrow_down" label={text('vl_common.back')} onTap={leave} />
        <span className={styles.time}>{time}</span>
      </div>
      <div ref={bottom} className={`${styles.bottom} ${controls.areShown ? '' : styles.hidden}`}>
        <CallControlBar call={call} accept={accept} />
      </div>
    </>
  );
}

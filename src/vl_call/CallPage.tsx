import { Dialog } from '@base-ui/react/dialog';
import { useEffect, useRef } from 'react';
import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnIconButton } from '../vl_common/component/button/KnIconButton.tsx';
import type { Close } from '../vl_common/component/overlay/Overlays.ts';
import { useModal } from '../vl_common/component/overlay/OverlaysView.tsx';
import { useStatusBarColor } from '../vl_common/navigator/useStatusBarColor.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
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
  const isVideo = call?.needs.media === 'video';
  return (
    <Dialog.Root {...useModal()} disablePointerDismissal>
      <Dialog.Portal>
        <Dialog.Popup
          ref={popup}
          className={styles.page}
          data-dark
          aria-label={text(isVideo ? 'vl_chat.video_call' : 'vl_chat.voice_call')}
          // With the focus on a button, somebody who is typing when it rings would answer with the next key.
          initialFocus={popup}
          finalFocus={false}
        >
          {call && <ShownCall key={call.id} call={call} accept={accept} close={close} />}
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
  useStatusBarColor('#1c1c1e');
  useScreenOn(call.needs.media === 'video');

  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(close, FAREWELL);
    return () => clearTimeout(timer);
  }, [isOver, close]);

  return (
    <>
      <CallContentArea call={call} onPictureTap={controls.toggle} />
      <div className={`${styles.top} ${controls.areShown ? '' : styles.hidden}`}>
        <KnIconButton icon="icon_arrow_down" label={text('vl_common.back')} onTap={() => close()} />
        <span className={styles.time}>{time}</span>
      </div>
      <div className={`${styles.bottom} ${controls.areShown ? '' : styles.hidden}`}>
        <CallControlBar call={call} accept={accept} />
      </div>
    </>
  );
}

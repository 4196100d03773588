import { useLayoutEffect, useRef } from 'react';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { useStatusBarColor } from '../vl_common/navigator/useStatusBarColor.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp, useCore } from '../vl_common/VLApp.ts';
import { KnPlatformStyle } from '../vl_theme/KnPlatformStyle.ts';
import type { Call } from './Call.ts';
import styles from './CallBar.module.css';
import { useCallStatus } from './useCallStatus.ts';
import { useCallTime } from './useCallTime.ts';

interface CallBarProps {
  call: Call;
  /** Leads to the call's page. */
  onTap: () => void;
}

/** Lies above all pages during a call, while the user does something else. */
export function CallBar({ call, onTap }: CallBarProps) {
  const text = useText();
  const { overlays } = useApp();
  const bar = useRef<HTMLButtonElement>(null);
  const user = useNotifier(useCore().account.getUserNotifier(call.needs.peer));
  const time = useCallTime(call);
  const status = useCallStatus(call);
  const isVideo = call.needs.media === 'video';
  const color = KnPlatformStyle.isMaterial ? '#6750a4' : '#23803a';
  useStatusBarColor(color);

  // At the end of the call the page moves up, and its own call buttons may come under a finger that was meant for the bar.
  useLayoutEffect(() => {
    const place = bar.current ?? undefined;
    return () => {
      if (call.isOver) overlays.holdSecondTap(undefined, place);
    };
  }, [call, overlays]);

  return (
    <button
      ref={bar}
      type="button"
      className={styles.bar}
      style={{ background: color }}
      onClick={onTap}
    >
      <span role="img" aria-label={text(isVideo ? 'vl_chat.video_call' : 'vl_chat.voice_call')}>
        <KnIcon icon={isVideo ? 'videocam' : 'call'} size={Adapt.px(20)} color="currentColor" />
      </span>
      <KnText.titleSmall maxLines={1} dir="auto">
        {getUserShowName(user)}
      </KnText.titleSmall>
      <span className={styles.time}>{status ?? time}</span>
    </button>
  );
}

import { useRef } from 'react';
import { KnText } from '../vl_common/component/KnText.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useCore } from '../vl_common/VLApp.ts';
import { VLUserAvatar } from '../vl_common/widgets/VLUserAvatar.tsx';
import type { Call } from './Call.ts';
import styles from './CallContentArea.module.css';
import { Film } from './Film.tsx';
import { OwnPicture } from './OwnPicture.tsx';
import { useCallStatus, useIsInterrupted } from './useCallStatus.ts';
import { useMoves } from './useMoves.ts';

interface CallContentAreaProps {
  call: Call;
  onPictureTap: () => void;
  onMouseMove: () => void;
}

export function CallContentArea(props: CallContentAreaProps) {
  const { call } = props;
  if (call.needs.media === 'video') return <VideoCallContent {...props} />;
  return <OtherPerson call={call} avatarSize={Adapt.px(120)} />;
}

/** People see themselves until they see the other one. */
function VideoCallContent({ call, onPictureTap, onMouseMove }: CallContentAreaProps) {
  const state = useNotifier(call.state);
  const ownStream = useNotifier(call.ownStream);
  const isCameraOn = useNotifier(call.isCameraOn);
  const hasBegun = state === 'connected' || call.duration > 0;
  return (
    <>
      {/* biome-ignore lint/a11y: on a keyboard, the buttons show as soon as one has the focus */}
      <div
        className={styles.picture}
        onClick={onPictureTap}
        onPointerMove={({ pointerType }) => pointerType === 'mouse' && onMouseMove()}
      >
        {hasBegun && <OtherPicture call={call} />}
        {!hasBegun && isCameraOn && <Film stream={ownStream} isMirrored />}
        {!hasBegun && <OtherPerson call={call} avatarSize={Adapt.px(80)} />}
      </div>
      {hasBegun && <OwnPicture stream={ownStream} isHidden={!isCameraOn || call.isOver} />}
    </>
  );
}

function OtherPicture({ call }: { call: Call }) {
  const film = useRef<HTMLVideoElement>(null);
  const isMoving = useMoves(film);
  const isUnseen = useNotifier(call.state) === 'ended' || !isMoving;
  const isInterrupted = useIsInterrupted(call);
  const person = <OtherPerson call={call} avatarSize={Adapt.px(80)} />;
  return (
    <>
      <Film ref={film} stream={useNotifier(call.stream)} />
      {isInterrupted && person}
      {isUnseen && !isInterrupted && <div className={styles.unseen}>{person}</div>}
    </>
  );
}

function OtherPerson({ call, avatarSize }: { call: Call; avatarSize: string }) {
  const user = useNotifier(useCore().account.getUserNotifier(call.needs.peer));
  return (
    <div className={styles.person}>
      <VLUserAvatar size={avatarSize} user={user} />
      <KnText.headlineSmall dir="auto" textAlign="center" maxLines={2}>
        {getUserShowName(user)}
      </KnText.headlineSmall>
      <span role="status" className={styles.status}>
        {useCallStatus(call)}
      </span>
    </div>
  );
}

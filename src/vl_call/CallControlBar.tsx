import { CommonToast } from '../vl_common/component/overlay/CommonToast.ts';
import { explainFailure } from '../vl_common/utils/explainFailure.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import type { Call } from './Call.ts';
import styles from './CallControlBar.module.css';
import { CallControlButton } from './CallControlButton.tsx';

interface CallControlBarProps {
  call: Call;
  accept: () => void;
}

/** The call's buttons: first to answer it, and afterwards to choose what the other one hears and sees. */
export function CallControlBar({ call, accept }: CallControlBarProps) {
  const state = useNotifier(call.state);
  const areDevicesOpen = useNotifier(call.ownStream) !== undefined && !call.isOver;
  const isUnanswered = call.isOver && call.isIncoming && !call.duration;
  if (state === 'ringing' || isUnanswered)
    return <IncomingCallControls call={call} accept={accept} />;
  return (
    <div className={styles.row}>
      <MuteButton call={call} areDevicesOpen={areDevicesOpen} />
      {call.needs.media === 'video' && (
        <CameraButtons call={call} areDevicesOpen={areDevicesOpen} />
      )}
      <HangUpButton call={call} />
    </div>
  );
}

function IncomingCallControls({ call, accept }: CallControlBarProps) {
  const text = useText();
  return (
    <div className={`${styles.row} ${styles.incoming}`}>
      <CallControlButton
        icon="call_end"
        look="danger"
        label={text('vl_chat.call_decline')}
        onTap={call.isOver ? undefined : () => call.hangUp()}
      />
      <CallControlButton
        icon={call.needs.media === 'video' ? 'videocam' : 'call'}
        look="success"
        label={text('vl_chat.call_accept')}
        onTap={call.isOver ? undefined : accept}
      />
    </div>
  );
}

interface DeviceButtonProps {
  call: Call;
  /** Whether the user has allowed microphone and camera. Until then the buttons show them as off. */
  areDevicesOpen: boolean;
}

function MuteButton({ call, areDevicesOpen }: DeviceButtonProps) {
  const text = useText();
  const isOn = useNotifier(call.isMicrophoneOn) && areDevicesOpen;
  return (
    <CallControlButton
      icon={isOn ? 'mic' : 'mic_off'}
      look={isOn ? 'active' : 'inactive'}
      label={text(isOn ? 'vl_chat.call_mic_on' : 'vl_chat.call_mic_off')}
      onTap={areDevicesOpen ? () => void call.setMicrophone(!isOn) : undefined}
    />
  );
}

function CameraButtons({ call, areDevicesOpen }: DeviceButtonProps) {
  const text = useText();
  const { overlays } = useApp();
  const isOn = useNotifier(call.isCameraOn) && areDevicesOpen;
  const hasSeveral = useNotifier(call.hasSeveralCameras);
  /** Another app may have the camera by now. */
  const orExplain = (change: Promise<void>) =>
    void change.catch((error) => CommonToast.show(overlays, explainFailure(error, text)));
  return (
    <>
      <CallControlButton
        icon={isOn ? 'videocam' : 'videocam_off'}
        look={isOn ? 'active' : 'inactive'}
        label={text(isOn ? 'vl_chat.call_camera_on' : 'vl_chat.call_camera_off')}
        onTap={areDevicesOpen ? () => orExplain(call.setCamera(!isOn)) : undefined}
      />
      {hasSeveral && (
        <CallControlButton
          icon="cameraswitch"
          look="inactive"
          label={text('vl_chat.call_switch_camera')}
          onTap={isOn ? () => orExplain(call.switchCamera()) : undefined}
        />
      )}
    </>
  );
}

function HangUpButton({ call }: { call: Call }) {
  const text = useText();
  const isRinging = call.state.value === 'calling';
  return (
    <CallControlButton
      icon="call_end"
      look="danger"
      label={text(isRinging ? 'vl_chat.call_cancel' : 'vl_chat.call_hang_up')}
      onTap={call.isOver ? undefined : () => call.hangUp()}
    />
  );
}

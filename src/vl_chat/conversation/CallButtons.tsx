import { KnIconButton } from '../../vl_common/component/button/KnIconButton.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/** The buttons that start a call, for a chat of two. */
export function CallButtons({ chat }: { chat: ChatGeneralHandler }) {
  const text = useText();
  const { gestures } = chat;
  return (
    <>
      <KnIconButton
        icon="icon_message_call"
        label={text('vl_chat.voice_call')}
        onTap={() => void gestures.startCall('audio')}
      />
      <KnIconButton
        icon="icon_message_camera"
        label={text('vl_chat.video_call')}
        onTap={() => void gestures.startCall('video')}
      />
    </>
  );
}

import type { UIMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { InlineIcon } from '../../vl_common/component/InlineIcon.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { NoticeText } from '../../vl_common/widgets/NoticeText.tsx';
import { WrittenText } from '../../vl_common/widgets/WrittenText.tsx';
import { CustomMessageType } from '../message/messageKinds.ts';
import { messagePreviewText } from '../message/messagePreviewText.ts';

/** A message in one line. */
export function PreviewText({ message }: { message: UIMessage }) {
  const text = useText();
  if (message.type === 'system') return <NoticeText content={String(message.metadata.text)} />;
  if (message.type === 'text') return <WrittenText text={messagePreviewText(message, text)} />;
  const isCall = message.metadata.type === CustomMessageType.call;
  return (
    <>
      {isCall && <InlineIcon icon="icon_message_call" />}
      {messagePreviewText(message, text)}
    </>
  );
}

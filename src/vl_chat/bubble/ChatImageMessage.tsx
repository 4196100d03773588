import { type UICustomMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { UploadManager } from '../../vl_common/files/UploadManager.ts';
import { useMayFetchFile } from '../../vl_common/widgets/useMayFetch.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import { type Picture, proportionOf, sourceOf } from '../message/pictureMessage.ts';
import { ChatImagePreviewWidget } from './ChatImagePreviewWidget.tsx';
import { UploadProgress } from './UploadProgress.tsx';

interface ChatImageMessageProps {
  message: UICustomMessage;
  picture: Picture;
  chat: ChatParts;
}

/** A photo, also one that is still on its way to the file server. */
export function ChatImageMessage({ message, picture, chat }: ChatImageMessageProps) {
  const { fileId, url } = picture;
  const isOnItsWay = fileId && !url && message.status !== UIMessageStatus.error;
  const files = chat.app.client.filesOf(chat.core);
  const file = { url, sender: message.author.id };
  const mayFetch = useMayFetchFile(file, chat.dataController.hasWritten, chat.core);
  return (
    <ChatImagePreviewWidget
      source={sourceOf(picture)}
      mayFetch={mayFetch}
      proportion={proportionOf(picture)}
    >
      {isOnItsWay && !chat.isSelfChat && (
        <UploadProgress progress$={UploadManager.getUploadProgress(files, fileId)} />
      )}
    </ChatImagePreviewWidget>
  );
}

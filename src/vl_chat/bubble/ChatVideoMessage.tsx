import { type UICustomMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { UploadManager } from '../../vl_common/files/UploadManager.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useMayFetchFile } from '../../vl_common/widgets/useMayFetch.ts';
import type { ChatParts } from '../handler/ChatParts.ts';
import type { MediaMessage } from '../message/customMessage.ts';
import { proportionOf, sourceOf } from '../message/pictureMessage.ts';
import { ChatImagePreviewWidget } from './ChatImagePreviewWidget.tsx';
import styles from './ChatVideoMessage.module.css';
import { UploadProgress } from './UploadProgress.tsx';

interface ChatVideoMessageProps {
  message: UICustomMessage;
  film: MediaMessage['content'];
  chat: ChatParts;
}

/** A film's first picture, also while it is still on its way to the file server. */
export function ChatVideoMessage({ message, film, chat }: ChatVideoMessageProps) {
  const { fileId, url } = film;
  const hasFailed = message.status === UIMessageStatus.error;
  const files = chat.app.client.filesOf(chat.core);
  const file = { url, sender: message.author.id };
  const mayFetch = useMayFetchFile(file, chat.dataController.hasWritten, chat.core);
  const isInTheMaking = useNotifier(files.inTheMaking).has(fileId);
  const isLeaving = !url && !chat.isSelfChat;
  const isOnItsWay = fileId && !hasFailed && (isInTheMaking || isLeaving);
  return (
    <ChatImagePreviewWidget
      source={{ ...sourceOf(film), isFilm: true }}
      mayFetch={mayFetch}
      proportion={proportionOf(film)}
      whenReady={
        !isOnItsWay && (
          <span className={styles.play}>
            <KnIcon icon="play_circle" size={Adapt.px(60)} color="currentColor" />
          </span>
        )
      }
    >
      {isOnItsWay && <UploadProgress progress$={UploadManager.getUploadProgress(files, fileId)} />}
    </ChatImagePreviewWidget>
  );
}

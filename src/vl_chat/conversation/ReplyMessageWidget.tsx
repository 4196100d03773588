import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { shortenAuthor } from '../../vl_common/utils/shorten.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { PreviewText } from './PreviewText.tsx';
import styles from './ReplyMessageWidget.module.css';

/** The message that is being answered, above the field. */
export function ReplyMessageWidget({ chat }: { chat: ChatGeneralHandler }) {
  const { replyHandler } = chat;
  const text = useText();
  const message = useNotifier(replyHandler.repliedMessage);
  if (!message) return null;
  return (
    <div className={styles.reply}>
      <div className={styles.text}>
        <KnText.bodyMedium maxLines={2} dir="auto">
          <bdi>{shortenAuthor(getUserShowName(message.author.profileRecord.value))}</bdi>
          {': '}
          <PreviewText message={message} />
        </KnText.bodyMedium>
      </div>
      <button
        type="button"
        className={styles.close}
        aria-label={text('vl_common.cancel')}
        // The field keeps the focus, and the phone its keyboard.
        onPointerDown={(event) => event.preventDefault()}
        onClick={({ detail }) => {
          const isFromKeyboard = detail === 0;
          if (isFromKeyboard) chat.chatState?.inputFocus(); // the button goes
          replyHandler.updateReplyMessage(undefined);
        }}
      >
        <KnIcon icon="cancel" size={Adapt.px(20)} color="currentColor" />
      </button>
    </div>
  );
}

import type { UITextMessage } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { twoDigits } from '../../vl_common/utils/VLDateUtils.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { useNamedText } from '../../vl_common/widgets/useNamedText.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { AuthorAvatar } from './AuthorAvatar.tsx';
import styles from './CommonLongContentPage.module.css';

export const CommonLongContentPage = {
  present(app: VLApp, message: UITextMessage): void {
    void app.navigator.pushPage(<LongContentPage app={app} message={message} />, 'present');
  },
};

/** The whole of a long text. */
function LongContentPage({ app, message }: { app: VLApp; message: UITextMessage }) {
  const { author, createdAt } = message;
  const text = useNamedText(message.text);
  const user = useNotifier(author.profileRecord);
  return (
    <KnScaffold appBar={<KnAppBar />}>
      <article className={styles.card}>
        <header className={styles.header}>
          <AuthorAvatar author={author} app={app} />
          <KnText.labelMedium maxLines={1} dir="auto">
            {getUserShowName(user)}
          </KnText.labelMedium>
          <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
            {formatTime(new Date(createdAt))}
          </KnText.bodySmall>
        </header>
        <p className={styles.text} dir="auto">
          {text}
        </p>
      </article>
    </KnScaffold>
  );
}

/** `03-05 14:07:09` */
function formatTime(date: Date): string {
  const day = [date.getMonth() + 1, date.getDate()].map(twoDigits).join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')}`;
}

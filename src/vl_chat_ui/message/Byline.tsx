import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { clockTime } from '../../vl_common/utils/VLDateUtils.ts';
import type { UIMessage } from '../models/UIMessage.ts';
import styles from './Byline.module.css';

/** Tells screen readers who has written a message, and when. Others see it around the bubble. */
export function Byline({ message }: { message: UIMessage }) {
  const { author, createdAt, isMe } = message;
  const text = useText();
  const user = useNotifier(author.profileRecord);
  const name = isMe ? text('vl_chat.you') : getUserShowName(user);
  return (
    <span className={styles.heard}>
      {text('vl_common.comma', { first: name, second: clockTime(new Date(createdAt)) })}
    </span>
  );
}

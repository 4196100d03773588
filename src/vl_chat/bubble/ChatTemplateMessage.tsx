import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { shorten } from '../../vl_common/utils/shorten.ts';
import styles from './Card.module.css';
import { PictureOnTap } from './PictureOnTap.tsx';

interface ChatTemplateMessageProps {
  title: string;
  content: string;
  /** The address of a picture. */
  icon: string;
}

/** A card: a title, a few words and perhaps a picture. A tap opens its link: the bubble around it handles that. */
export function ChatTemplateMessage({ title, content, icon }: ChatTemplateMessageProps) {
  return (
    <div className={`${styles.card} ${styles.padded}`}>
      <button type="button" className={styles.title}>
        <KnText.bodyMedium dir="auto">{shorten(title)}</KnText.bodyMedium>
      </button>
      {(content || icon) && (
        <>
          <hr className={styles.divider} />
          <div className={styles.row}>
            <KnText.bodySmall maxLines={3} dir="auto">
              {shorten(content)}
            </KnText.bodySmall>
            <PictureOnTap url={icon} width={Adapt.px(48)} height={Adapt.px(48)} />
          </div>
        </>
      )}
    </div>
  );
}

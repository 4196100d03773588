import type { PreviewData } from '../../vl_chat_ui/models/PreviewData.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { shorten } from '../../vl_common/utils/shorten.ts';
import styles from './LinkPreview.module.css';
import { PictureOnTap } from './PictureOnTap.tsx';

interface LinkPreviewProps {
  preview: PreviewData;
  onLinkTap: (url: string) => void;
}

/** What is behind a link that the user has sent. Its title opens it. */
export function LinkPreview({ preview, onLinkTap }: LinkPreviewProps) {
  const { description, image, link, title } = preview;
  return (
    <div className={styles.preview}>
      {title && (
        <button type="button" className={styles.title} onClick={() => link && onLinkTap(link)}>
          <KnText.titleMedium isBold maxLines={2} dir="auto">
            {shorten(title)}
          </KnText.titleMedium>
        </button>
      )}
      {description && (
        <KnText.bodyMedium maxLines={3} dir="auto">
          {shorten(description)}
        </KnText.bodyMedium>
      )}
      {image && (
        <div className={styles.picture} style={{ aspectRatio: `${image.width} / ${image.height}` }}>
          <PictureOnTap url={image.url} width="100%" height="100%" />
        </div>
      )}
    </div>
  );
}

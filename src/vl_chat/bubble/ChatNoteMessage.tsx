import { Fragment } from 'react';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { shorten } from '../../vl_common/utils/shorten.ts';
import { useLocalized } from '../../vl_common/utils/useText.ts';
import { VLDateUtils } from '../../vl_common/utils/VLDateUtils.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import type { MessageContents } from '../message/messageKinds.ts';
import card from './Card.module.css';
import styles from './ChatNoteMessage.module.css';
import { PictureOnTap } from './PictureOnTap.tsx';

/** In characters: more than these lines have room for. */
const LONGEST = 2000;
const MOST_LINES = 20;

/** Somebody's note on Nostr. A tap opens its link: the bubble around it handles that. */
export function ChatNoteMessage({ note }: { note: MessageContents['4'] }) {
  const localized = useLocalized();
  const { authorDNS, authorIcon, authorName, createTime, image } = note;
  const time = new Date(Number(createTime) * 1000).getTime(); // NaN when no calendar reaches as far
  return (
    <div className={card.card}>
      <PictureOnTap url={image} width="100%" height={Adapt.px(139)} />
      <div className={styles.author}>
        <PictureOnTap url={authorIcon} width={Adapt.px(20)} height={Adapt.px(20)} isRound />
        <span className={styles.name}>
          <KnText.bodyMedium maxLines={1} dir="auto">
            {shorten(authorName)}
          </KnText.bodyMedium>
        </span>
        <span className={styles.address}>
          <KnText.bodyMedium maxLines={1} colorToken={ColorToken.onSurfaceVariant}>
            {shorten(authorDNS)}
          </KnText.bodyMedium>
        </span>
        {time > 0 && (
          <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>
            {VLDateUtils.convertTimeFormatString2(time, localized)}
          </KnText.bodyMedium>
        )}
      </div>
      <button type="button" className={styles.text}>
        <KnText.bodyMedium maxLines={MOST_LINES} dir="auto">
          <NoteText text={shorten(note.note, LONGEST)} />
        </KnText.bodyMedium>
      </button>
    </div>
  );
}

/** A note's topics and links stand out, and do nothing by themselves. */
function NoteText({ text }: { text: string }) {
  const parts = text.split(/(#\w+|https?:\/\/\S+|nostr:\S+)/);
  return parts.map((part, index) => (
    <Fragment key={index}>
      {index % 2 ? <span className={styles.highlight}>{part}</span> : part}
    </Fragment>
  ));
}

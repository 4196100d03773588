import { type CSSProperties, type ReactNode, useMemo, useRef, useState } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import type { PictureSource } from '../../vl_common/files/Pictures.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { usePicture } from '../../vl_common/widgets/usePicture.ts';
import styles from './ChatImagePreviewWidget.module.css';
import { DecryptionOverlay } from './DecryptionOverlay.tsx';
import { useDistance } from './useDistance.ts';

/** Most photos are taken with an upright phone. */
const USUAL_PROPORTION = 0.7;
/** Bubbles of pictures that are longer or wider show only the middle. */
const [LONGEST, WIDEST] = [1 / 3, 2.5];

interface ChatImagePreviewWidgetProps {
  source: PictureSource;
  /** Whether the picture is fetched when it comes near the screen. If not it waits for a tap. */
  mayFetch: boolean;
  /** Width by height. Without it the bubble takes its form when the picture is there. */
  proportion: number | undefined;
  /** Stands above the picture. */
  children?: ReactNode;
  /** Stands above the picture once it is there, or in its place when it cannot be loaded. */
  whenReady?: ReactNode;
}

/** A picture in a bubble, which has its final size from the beginning. */
export function ChatImagePreviewWidget(props: ChatImagePreviewWidgetProps) {
  const { source, mayFetch, proportion, children, whenReady } = props;
  const text = useText();
  const place = useRef<HTMLButtonElement>(null);
  const [hasEnded, setEnded] = useState(false);
  const distance = useDistance(place, hasEnded);
  const [opened, setOpened] = useState(source);
  const isWanted = mayFetch && distance !== 'far';
  const wanted = isWanted ? { ...opened, isSeen: distance === 'seen' } : {};
  const { address, error, onError } = usePicture(wanted);
  // Once a photo is sent it has another source. Opened from there, too, it would take its memory twice.
  if (source.url !== opened.url && !address) setOpened(source);
  const [shownProportion, setShownProportion] = useState<number>();
  const form = proportion ?? shownProportion ?? USUAL_PROPORTION;
  const hasFailed = error !== undefined;
  if (hasEnded !== (hasFailed || !!address)) setEnded(!hasEnded);
  const reason = useMemo(
    () => (error ? explainFailure(error, text, 'vl_common.image_failed_to_load') : ''),
    [error, text],
  );
  const { isFilm } = source;
  const name = text(isFilm ? 'vl_common.message_type_video' : 'vl_common.message_type_image');
  const label = mayFetch || isFilm ? name : text('vl_chat.show_photo');
  return (
    <button
      ref={place}
      type="button"
      // Also before the picture is there: a screen reader may come to it earlier.
      aria-label={hasFailed && !isFilm ? undefined : label}
      className={styles.picture}
      style={{ '--proportion': form } as CSSProperties}
    >
      {hasFailed ? (
        !isFilm && <KnText.bodyMedium textAlign="center">{reason}</KnText.bodyMedium>
      ) : (
        <DecryptionOverlay isDecrypting={mayFetch && shownProportion === undefined}>
          {address && (
            <img
              src={address}
              className={isCut(form, shownProportion) ? styles.cut : ''}
              alt={name}
              draggable={false}
              onError={onError}
              onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
                setShownProportion(naturalWidth / naturalHeight)
              }
            />
          )}
        </DecryptionOverlay>
      )}
      {children}
      {!mayFetch && !isFilm && <KnIcon icon="image" size={Adapt.px(40)} color="currentColor" />}
      {(!mayFetch || hasFailed || shownProportion !== undefined) && whenReady}
    </button>
  );
}

/**
 * Returns whether a picture has another form than its bubble. Only then the browser may cut it: to cut off even a little it
 * opens the whole photo, and keeps thirteen megabytes for minutes instead of one.
 */
function isCut(form: number, shownProportion = form): boolean {
  const differs = Math.abs(shownProportion / form - 1) > 0.02;
  return differs || form < LONGEST || form > WIDEST;
}

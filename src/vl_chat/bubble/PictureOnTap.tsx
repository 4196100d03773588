import { type MouseEvent, useEffect, useState } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { KnCachedNetworkImage } from '../../vl_common/widgets/KnCachedNetworkImage.tsx';
import styles from './PictureOnTap.module.css';

interface PictureOnTapProps {
  /** Nothing is drawn for anything but an address on the web. */
  url: string;
  width: string;
  height: string;
  isRound?: boolean;
}

/**
 * A picture that a message points to. Its server would learn who reads the message, and when. So until the picture is on
 * this device, an icon stands in its place, and a tap on that loads it.
 */
export function PictureOnTap({ url, width, height, isRound }: PictureOnTapProps) {
  const text = useText();
  const { client } = useApp();
  const { imageCache } = client.filesOf(useCore());
  const [wanted, setWanted] = useState<string>();
  useEffect(() => {
    let isShown = true;
    imageCache.getCacheFile(url).then((file) => file && isShown && setWanted(url));
    return () => {
      isShown = false;
    };
  }, [imageCache, url]);
  if (!/^https?:\/\//i.test(url)) return null;
  const shape = isRound ? styles.round : '';
  const size = { width, height };
  if (wanted === url)
    return (
      <span className={`${styles.picture} ${shape}`} style={size}>
        <KnCachedNetworkImage url={url} alt="" {...size} />
      </span>
    );
  function load(event: MouseEvent) {
    event.stopPropagation(); // beside the sign a tap opens the card's link
    setWanted(url);
  }
  return (
    <button
      type="button"
      className={`${styles.sign} ${shape}`}
      aria-label={text('vl_chat.show_photo')}
      style={size}
      onClick={load}
    >
      <KnIcon icon="image" size={`min(24px, ${height})`} color="currentColor" />
    </button>
  );
}

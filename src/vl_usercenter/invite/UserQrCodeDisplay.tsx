import { useEffect, useRef } from 'react';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { drawQrCode } from './drawQrCode.ts';
import { inkOn, isWhite, type QrColor } from './qrColors.ts';
import styles from './UserQrCodeDisplay.module.css';

interface UserQrCodeDisplayProps {
  data: string;
  name: string;
  color: QrColor;
  /** Before the name. */
  showsIcon?: boolean;
}

/** A code on a card in the user's colour. */
export function UserQrCodeDisplay(props: UserQrCodeDisplayProps) {
  const { data, name, color, showsIcon } = props;
  const text = useText();
  const place = useRef<HTMLDivElement>(null);
  const mark = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const code = drawQrCode(data, color);
    place.current?.replaceChildren(code.element);
    if (mark.current) mark.current.style.width = `${code.markShare * 100}%`;
  }, [data, color]);
  return (
    <div className={styles.card} style={{ backgroundColor: color }}>
      <div className={styles.code} data-white={isWhite(color) || undefined}>
        <div
          ref={place}
          className={styles.drawing}
          role="img"
          aria-label={text('vl_usercenter.code')}
        />
        <span ref={mark} className={styles.mark}>
          <img src="/app-icon.svg" alt="" />
        </span>
      </div>
      {name && (
        <span className={styles.name} style={{ color: inkOn(color) }}>
          {showsIcon && <KnIcon icon="description" size={Adapt.px(16)} color="currentColor" />}
          <KnText.bodyLarge isBold maxLines={1} dir="auto">
            {name}
          </KnText.bodyLarge>
        </span>
      )}
    </div>
  );
}

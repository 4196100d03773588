import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useModal, useOverlays } from '../../vl_common/component/overlay/OverlaysView.tsx';
import { useLongPress } from '../../vl_common/utils/useLongPress.ts';
import styles from './CustomPopupMenu.module.css';
import { type MenuSpot, placeMenu } from './placeMenu.ts';

interface CustomPopupMenuProps {
  /** Without anything in it the menu does not open. */
  menuBuilder: (hideMenu: () => void) => ReactNode;
  /** What the menu belongs to. */
  children: ReactNode;
}

/**
 * A long press opens a menu of any kind, whose arrow points at what was pressed. For other modules: nobody here uses it yet.
 */
export function CustomPopupMenu({ menuBuilder, children }: CustomPopupMenuProps) {
  const overlays = useOverlays();
  const anchor = useRef<HTMLDivElement>(null);
  const press = useLongPress(() => {
    let hideMenu = () => {};
    const menu = menuBuilder(() => hideMenu());
    const place = anchor.current?.getBoundingClientRect();
    if (!menu || !place) return;
    navigator.vibrate?.(10);
    void overlays.show<void>((close) => {
      hideMenu = close;
      return <AnchoredMenu anchor={place}>{menu}</AnchoredMenu>;
    });
  });
  return (
    <div ref={anchor} className={styles.anchor} {...press}>
      {children}
    </div>
  );
}

function AnchoredMenu({ anchor, children }: { anchor: DOMRect; children: ReactNode }) {
  const { open, onOpenChange, onOpenChangeComplete } = useModal();
  const layer = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  const [spot, setSpot] = useState<MenuSpot>();

  useLayoutEffect(() => {
    if (!layer.current || !menu.current) return;
    const { clientWidth: width, clientHeight: height } = layer.current;
    const { paddingTop, paddingBottom, paddingLeft } = getComputedStyle(layer.current);
    const margin = Number.parseFloat(paddingLeft);
    const screen = {
      width: width - 2 * margin,
      height,
      top: Number.parseFloat(paddingTop),
      bottom: height - Number.parseFloat(paddingBottom),
    };
    const { offsetWidth, offsetHeight } = menu.current;
    const { top, left } = anchor;
    setSpot(
      placeMenu({
        anchor: { top, left: left - margin, width: anchor.width, height: anchor.height },
        menu: { width: offsetWidth, height: offsetHeight },
        screen,
      }),
    );
  }, [anchor]);

  useLayoutEffect(() => {
    if (open) return;
    const timer = setTimeout(() => onOpenChangeComplete(false), 150);
    return () => clearTimeout(timer);
  });

  return (
    <div
      ref={layer}
      className={styles.layer}
      data-ending-style={open ? undefined : ''}
      onPointerDown={(event) => event.target === event.currentTarget && onOpenChange(false)}
    >
      <div
        ref={menu}
        className={styles.menu}
        style={{ marginLeft: spot?.left, top: spot?.top, visibility: spot ? 'visible' : 'hidden' }}
      >
        {children}
      </div>
      {spot && (
        <span
          className={`${styles.arrow} ${spot.isAbove ? styles.down : ''}`}
          style={{
            left: anchor.left + anchor.width / 2,
            top: spot.isAbove ? spot.top + (menu.current?.offsetHeight ?? 0) : spot.top,
          }}
        />
      )}
    </div>
  );
}
